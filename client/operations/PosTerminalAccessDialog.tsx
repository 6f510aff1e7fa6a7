import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import type { User } from '../access/records.ts';
import { getUsers } from '../access/userService.ts';
import { useChange } from '../shell/records/changes.ts';
import { request } from '../shell/session/api.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Check } from '../shell/ui/Choices.tsx';
import { type FieldColumn, FieldTable, namesOf } from '../shell/ui/FieldTable.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import type { Terminal } from './records.ts';

const PATH = '/pos-cash/terminals/access-grants';

const terminalAccessActions = [
  { action: 'session.open', text: 'terminalAccess.actions.open' },
  { action: 'session.close', text: 'terminalAccess.actions.close' },
  { action: 'sale.credit.create', text: 'terminalAccess.actions.credit' },
  { action: 'cart.quantity.decrease', text: 'terminalAccess.actions.decrease' },
] as const;

interface TerminalGrantEntry {
  user_id: number;
  actions: string[];
}

/** What each user may do at one terminal, beside what the roles allow everywhere. */
export function PosTerminalAccessDialog({ terminal, onClose }: { terminal: Terminal; onClose: () => void }) {
  const { t } = useTexts();
  const { terminal_id, terminal_name } = terminal;
  const [changes, setChanges] = useState<Record<number, string[]>>({});
  const access = useQuery({
    queryKey: [PATH, terminal_id],
    queryFn: async () => {
      const grants = await request<TerminalGrantEntry[]>(`${PATH}?terminal_id=${terminal_id}`);
      // What is stored replaces the grants of the whole terminal, so nobody may be missing.
      return { users: await getUsers(), grants: grants.data };
    },
    gcTime: 0,
  });
  const { users = [], grants = [] } = access.data ?? {};
  const actionsOf = (userId: number) =>
    changes[userId] ?? grants.find(({ user_id }) => user_id === userId)?.actions ?? [];
  const toggle = (userId: number, action: string) => {
    const actions = actionsOf(userId);
    const next = actions.includes(action) ? actions.filter(each => each !== action) : [...actions, action];
    setChanges({ ...changes, [userId]: next });
  };
  const saving = useChange({
    change: () => {
      const entries = users.map(({ user_id }) => ({ user_id, actions: actionsOf(user_id) }));
      return request(PATH, { method: 'PUT', body: { terminal_id, grants: entries } });
    },
    refreshes: [PATH, '/pos-cash/terminals/access/current'],
    done: t('terminalAccess.saved'),
    doneNote: t('terminalAccess.savedNote'),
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
    ...terminalAccessActions.map(({ action, text }) => ({
      key: action,
      title: t(text),
      cell: ({ user_id, full_name, username }: User) => (
        <Check
          {...namesOf(t(text), full_name || username)}
          checked={actionsOf(user_id).includes(action)}
          onChange={() => toggle(user_id, action)}
        />
      ),
    })),
  ];

  return (
    <FormDialog
      className="terminal-access"
      title={t('terminalAccess.title')}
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
