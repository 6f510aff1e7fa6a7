import { useQuery } from '@tanstack/react-query';
import { useRef } from 'react';
import type { User } from '../access/records.ts';
import { getUsers } from '../access/userService.ts';
import { useChange } from '../shell/records/changes.ts';
import { request } from '../shell/session/api.ts';
import type { TextKey } from '../shell/texts/translator.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Check } from '../shell/ui/Choices.tsx';
import { type FieldColumn, FieldTable, namesOf } from '../shell/ui/FieldTable.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import type { Terminal } from './records.ts';
import './terminals.css';

interface TerminalGrantEntry {
  user_id: number;
  actions: string[];
}

interface TerminalAccessDialogProps {
  terminal: Pick<Terminal, 'terminal_id' | 'terminal_name'>;
  /** Where the grants of this kind are. */
  path: string;
  title: string;
  savedNote: string;
  /** What can be allowed, in the order of the columns. */
  actions: readonly { action: string; text: TextKey }[];
  /** Other addresses whose answers depend on the grants. */
  shownIn: string[];
  onClose: () => void;
}

/** What each user may do at one terminal. */
export function TerminalAccessDialog(props: TerminalAccessDialogProps) {
  const { terminal, path, title, savedNote, actions: offered, shownIn, onClose } = props;
  const { t } = useTexts();
  const { terminal_id, terminal_name } = terminal;
  const access = useQuery({
    queryKey: [path, terminal_id],
    queryFn: async () => {
      const grants = await request<TerminalGrantEntry[]>(`${path}?terminal_id=${terminal_id}`);
      // What is stored replaces the grants of the whole terminal, so nobody may be missing.
      return { users: await getUsers(), grants: grants.data };
    },
    gcTime: 0,
  });
  const { users = [], grants = [] } = access.data ?? {};
  // Hundreds of people have thousands of boxes, and a press draws none of them again.
  const changes = useRef(new Map<number, readonly string[]>());
  const grantedTo = (userId: number) => grants.find(({ user_id }) => user_id === userId)?.actions ?? [];
  const actionsOf = (userId: number) => changes.current.get(userId) ?? grantedTo(userId);
  const allow = (userId: number, action: string, isAllowed: boolean) => {
    const others = actionsOf(userId).filter(each => each !== action);
    changes.current.set(userId, isAllowed ? [...others, action] : others);
  };
  const saving = useChange({
    change: () => {
      const entries = users.map(({ user_id }) => ({ user_id, actions: actionsOf(user_id) }));
      return request(path, { method: 'PUT', body: { terminal_id, grants: entries } });
    },
    refreshes: [path, ...shownIn],
    done: t('terminalAccess.saved'),
    doneNote: savedNote,
    failed: t('terminalAccess.notSaved'),
    onDone: onClose,
  });

  const columns: FieldColumn<User>[] = [
    {
      key: 'user',
      title: t('terminalAccess.user'),
      cell: ({ full_name, username, email }) => (
        <div>
          {full_name || username}
          <p className="note">{email || username}</p>
        </div>
      ),
    },
    ...offered.map(({ action, text }) => ({
      key: action,
      title: t(text),
      cell: ({ user_id, full_name, username }: User) => (
        <Check
          {...namesOf(t(text), full_name || username)}
          defaultChecked={grantedTo(user_id).includes(action)}
          onChange={event => allow(user_id, action, event.target.checked)}
        />
      ),
    })),
  ];

  return (
    <FormDialog
      className="terminal-access"
      title={title}
      note={`${t('terminalAccess.note', { name: terminal_name })} ${t('terminalAccess.rule')}`}
      submit={t('terminalAccess.save')}
      record={access}
      isBusy={saving.isPending}
      onSubmit={() => saving.mutate(undefined)}
      onClose={onClose}
    >
      <FieldTable columns={columns} rows={users} keyOf={({ user_id }) => user_id} />
    </FormDialog>
  );
}
