import { useQuery } from '@tanstack/react-query';
import { useRef } from 'react';
import type { listStaffAccess } from '../../server/services/cash/staffAccessService.ts';
import { useChange } from '../shell/records/changes.ts';
import type { Answer } from '../shell/records/served.ts';
import { request } from '../shell/session/api.ts';
import type { TextKey } from '../shell/texts/translator.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Check } from '../shell/ui/Choices.tsx';
import { type FieldColumn, FieldTable, namesOf } from '../shell/ui/FieldTable.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import type { Terminal } from './records.ts';
import './terminals.css';

/** A user, with what she can do at the terminal and which boxes would change nothing. */
type StaffMember = Answer<typeof listStaffAccess>[number];

interface TerminalAccessDialogProps {
  terminal: Pick<Terminal, 'terminal_id' | 'terminal_name'>;
  /** Where the rights of this kind are. */
  path: string;
  title: string;
  savedNote: string;
  /** What can be allowed, in the order of the columns. */
  actions: readonly { action: string; text: TextKey }[];
  /** Other addresses whose answers depend on them. */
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
    queryFn: async () => (await request<StaffMember[]>(`${path}?terminal_id=${terminal_id}`)).data,
    gcTime: 0,
  });
  // Hundreds of people have thousands of boxes, and a press draws none of them again.
  const changes = useRef(new Map<string, { user_id: number; action: string; is_allowed: boolean }>());
  const allow = (user_id: number, action: string, { checked, defaultChecked }: HTMLInputElement) => {
    const box = `${user_id} ${action}`;
    if (checked === defaultChecked) changes.current.delete(box);
    else changes.current.set(box, { user_id, action, is_allowed: checked });
  };
  const saving = useChange({
    change: () => {
      const body = { terminal_id, changes: [...changes.current.values()] };
      return request(path, { method: 'PATCH', body });
    },
    refreshes: [path, ...shownIn],
    done: t('terminalAccess.saved'),
    doneNote: savedNote,
    failed: t('terminalAccess.notSaved'),
    onDone: onClose,
  });

  const columns: FieldColumn<StaffMember>[] = [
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
      cell: ({ user_id, full_name, username, actions, fixed }: StaffMember) => (
        <Check
          {...namesOf(t(text), full_name || username)}
          defaultChecked={actions.includes(action)}
          disabled={fixed.includes(action)}
          onChange={event => allow(user_id, action, event.target)}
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
      <FieldTable columns={columns} rows={access.data ?? []} keyOf={({ user_id }) => user_id} />
    </FormDialog>
  );
}
