import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { request } from '../shell/api.ts';
import { useChange } from '../shell/lists.ts';
import type { Terminal } from '../shell/records.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Check } from '../shell/ui/Choices.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';

const ACTIONS = ['session.open', 'session.close', 'sale.credit.create', 'cart.quantity.decrease'] as const;
const PATH = '/pos-cash/terminals/access-grants';

interface Colleague {
  user_id: number;
  full_name: string;
  email: string;
}

interface Grant {
  user_id: number;
  actions: string[];
}

/** Every user of the company: what is stored replaces the grants of all of them. */
async function loadUsers(): Promise<Colleague[]> {
  const users: Colleague[] = [];
  for (let page = 1; ; page += 1) {
    const { data } = await request<Colleague[]>(`/users?page=${page}&limit=200`);
    users.push(...data);
    if (data.length < 200) return users;
  }
}

/** What each user may do at one terminal, beside what the roles allow everywhere. */
export function PosTerminalAccessDialog({ terminal, onClose }: { terminal: Terminal; onClose: () => void }) {
  const { t } = useTexts();
  const { terminal_id, terminal_name } = terminal;
  const [changes, setChanges] = useState<Record<number, string[]>>({});
  const access = useQuery({
    queryKey: [PATH, terminal_id],
    queryFn: async () => {
      const grants = await request<Grant[]>(`${PATH}?terminal_id=${terminal_id}`);
      return { users: await loadUsers(), grants: grants.data };
    },
    gcTime: 0,
  });
  const actionsOf = (userId: number) =>
    changes[userId] ?? access.data?.grants.find(({ user_id }) => user_id === userId)?.actions ?? [];
  const toggle = (userId: number, action: string) => {
    const actions = actionsOf(userId);
    const next = actions.includes(action) ? actions.filter(each => each !== action) : [...actions, action];
    setChanges({ ...changes, [userId]: next });
  };
  const saving = useChange({
    change: (users: Colleague[]) => {
      const grants = users.map(({ user_id }) => ({ user_id, actions: actionsOf(user_id) }));
      return request(PATH, { method: 'PUT', body: { terminal_id, grants } });
    },
    refreshes: [PATH, '/pos-cash/terminals/access/current'],
    done: t('terminalAccess.saved'),
    onDone: onClose,
  });

  return (
    <FormDialog
      title={t('terminalAccess.title')}
      note={t('terminalAccess.note', { name: terminal_name })}
      submit={t('terminalAccess.save')}
      record={access}
      isBusy={saving.isPending}
      onSubmit={() => access.data && saving.mutate(access.data.users)}
      onClose={onClose}
    >
      {access.data?.users.map(({ user_id, full_name, email }) => (
        <fieldset key={user_id} className="register">
          <legend className="unseen">{full_name}</legend>
          <div>
            <strong>{full_name}</strong>
            <p className="note">{email}</p>
          </div>
          <div>
            {ACTIONS.map(action => (
              <Check
                key={action}
                label={t(`terminalAccess.actions.${keyOf(action)}`)}
                checked={actionsOf(user_id).includes(action)}
                onChange={() => toggle(user_id, action)}
              />
            ))}
          </div>
        </fieldset>
      ))}
    </FormDialog>
  );
}

const KEYS = {
  'session.open': 'open',
  'session.close': 'close',
  'sale.credit.create': 'credit',
  'cart.quantity.decrease': 'decrease',
} as const;
const keyOf = (action: (typeof ACTIONS)[number]) => KEYS[action];
