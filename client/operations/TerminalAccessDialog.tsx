import { useRef } from 'react';
import type { listStaffAccess } from '../../server/services/terminals/staffAccessService.ts';
import { useChange } from '../shell/records/changes.ts';
import type { Answer } from '../shell/records/served.ts';
import { useReading } from '../shell/records/useReading.ts';
import type { TextKey } from '../shell/texts/translator.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Check } from '../shell/ui/Choices.tsx';
import { type FieldColumn, FieldTable } from '../shell/ui/FieldTable.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import type { Terminal } from './terminals.ts';
import './terminals.css';

/** A user, with what she can do at the terminal and which boxes would change nothing. */
type StaffMember = Answer<typeof listStaffAccess>[number];

/** Rights of one kind at a terminal. */
export interface TerminalAccess {
  /** Where they are. */
  path: string;
  title: TextKey;
  savedNote: TextKey;
  /** What can be allowed, in the order of the columns. */
  actions: Record<string, TextKey>;
}

interface TerminalAccessDialogProps {
  terminal: Terminal;
  access: TerminalAccess;
  onClose: () => void;
}

/** What each user may do at one terminal. */
export function TerminalAccessDialog({ terminal, access, onClose }: TerminalAccessDialogProps) {
  const { terminal_id, terminal_name } = terminal;
  const { path } = access;
  const { t } = useTexts();
  // Whoever opens it again right after saving would press a box that still shows what was before.
  const address = `${path}?terminal_id=${terminal_id}`;
  const staff = useReading<StaffMember[]>(address, { gcTime: 0 });
  // Hundreds of people have thousands of boxes, and a press draws none of them again.
  const changes = useRef(new Map<string, { user_id: number; action: string; is_allowed: boolean }>());
  const allow = (user_id: number, action: string, { checked, defaultChecked }: HTMLInputElement) => {
    const box = `${user_id} ${action}`;
    if (checked === defaultChecked) changes.current.delete(box);
    else changes.current.set(box, { user_id, action, is_allowed: checked });
  };
  const saving = useChange({
    change: () => ({
      method: 'PATCH',
      path,
      body: { terminal_id, changes: [...changes.current.values()] },
      before: { address, data: staff.data },
    }),
    title: `${t(access.title)}: ${terminal_name}`,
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
        <Check
          // A new box, once a colleague has changed it.
          key={String(actions.includes(action))}
          label={t(text)}
          aria-label={t('terminalAccess.box', { action: t(text), name: full_name || username })}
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
      title={t(access.title)}
      note={`${t('terminalAccess.note', { name: terminal_name })} ${t('terminalAccess.rule')}`}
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
