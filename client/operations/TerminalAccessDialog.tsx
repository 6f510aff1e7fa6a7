import { useRef } from 'react';
import type { listStaffAccess } from '../../server/services/terminals/staffAccessService.ts';
import { useOutboxMutation } from '../shell/outbox/useOutboxMutation.ts';
import type { ResponseData } from '../shell/records/apiTypes.ts';
import { useApiQuery } from '../shell/records/useApiQuery.ts';
import type { TextKey } from '../shell/texts/translator.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Checkbox } from '../shell/ui/Choices.tsx';
import { type FieldColumn, FieldTable } from '../shell/ui/FieldTable.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import type { Terminal } from './terminalTypes.ts';
import './terminals.css';

/** User with the allowed `actions`, and the `fixed` ones, whose checkboxes would change nothing. */
type StaffMember = ResponseData<typeof listStaffAccess>[number];

/** A group of rights at a terminal that can be edited together. */
export interface TerminalAccess {
  /** Path of the rights in the API. */
  path: string;
  title: TextKey;
  savedNote: TextKey;
  /** Actions that can be allowed, in the order of the columns. */
  actions: Record<string, TextKey>;
}

interface TerminalAccessDialogProps {
  terminal: Terminal;
  access: TerminalAccess;
  onClose: () => void;
}

/** Dialog to edit the rights of all users at one terminal. */
export function TerminalAccessDialog({ terminal, access, onClose }: TerminalAccessDialogProps) {
  const { terminal_id, display_name } = terminal;
  const { path } = access;
  const { t } = useTexts();
  // Not cached: after saving, a dialog opened again would show the previous checkboxes.
  const address = `${path}?terminal_id=${terminal_id}`;
  const staff = useApiQuery<StaffMember[]>(address, { gcTime: 0 });
  // A ref, because hundreds of users have thousands of checkboxes, which a state would render again.
  const changes = useRef(new Map<string, { user_id: number; action: string; is_allowed: boolean }>());
  const recordChange = (user_id: number, action: string, { checked, defaultChecked }: HTMLInputElement) => {
    const box = `${user_id} ${action}`;
    if (checked === defaultChecked) changes.current.delete(box);
    else changes.current.set(box, { user_id, action, is_allowed: checked });
  };
  const saving = useOutboxMutation({
    change: () => ({
      method: 'PATCH',
      path,
      body: { terminal_id, changes: [...changes.current.values()] },
      before: { address, data: staff.data },
    }),
    title: `${t(access.title)}: ${display_name}`,
    done: t('terminalAccess.saved'),
    doneNote: t(access.savedNote),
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
    ...Object.entries(access.actions).map(([action, text]) => ({
      key: action,
      title: t(text),
      cell: ({ user_id, full_name, username, actions, fixed }: StaffMember) => (
        <Checkbox
          // Resets the uncontrolled checkbox when another user has changed it.
          key={String(actions.includes(action))}
          label={t(text)}
          aria-label={t('terminalAccess.box', { action: t(text), name: full_name || username })}
          defaultChecked={actions.includes(action)}
          disabled={fixed.includes(action)}
          onChange={event => recordChange(user_id, action, event.target)}
        />
      ),
    })),
  ];

  return (
    <FormDialog
      className="terminal-access"
      title={t(access.title)}
      note={`${t('terminalAccess.note', { name: display_name })} ${t('terminalAccess.rule')}`}
      submit={t(saving.isPending ? 'terminalForm.saving' : 'terminalAccess.save')}
      record={staff}
      saving={saving}
      onSubmit={() => saving.mutate(undefined)}
      onClose={onClose}
    >
      <FieldTable columns={columns} rows={staff.data ?? []} keyOf={({ user_id }) => user_id} />
    </FormDialog>
  );
}
