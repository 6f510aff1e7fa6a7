import { type ReactNode, useState } from 'react';
import { useForm } from 'react-hook-form';
import { type OpenRegister, SESSIONS_PATH, type SessionSummary } from '../../operations/openRegister.ts';
import { useOutboxMutation } from '../../shell/outbox/useOutboxMutation.ts';
import { useRecord } from '../../shell/records/lists.ts';
import { useApiSnapshot } from '../../shell/records/useSnapshot.ts';
import { useDate, useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { TextField } from '../../shell/ui/Field.tsx';
import { FieldTable } from '../../shell/ui/FieldTable.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { FormHead } from '../../shell/ui/FormHead.tsx';
import { fieldTexts } from '../../shell/ui/fieldTexts.ts';
import { Notice } from '../../shell/ui/Signs.tsx';
import { isCash } from '../bill/payments.ts';
import { useSaleTime } from '../useSaleTime.ts';
import { useCloseWhenDone } from './useCloseWhenDone.ts';
import { type ClosingValues, goOnWithEnter, useClosingColumns } from './useClosingColumns.tsx';
import './register.css';

type Closing = SessionSummary & { already_closed: boolean };

interface CloseRegisterDialogProps {
  sessionId: number;
  /** Open session of the terminal, if there is one. */
  opened: OpenRegister | undefined;
  /** Notices about accounts that are still open. */
  children: ReactNode;
  onClose: () => void;
}

/** Closes the register, which cannot be undone. Shows the counted amounts beside those received. */
export function CloseRegisterDialog(props: CloseRegisterDialogProps) {
  const { sessionId, opened, children, onClose } = props;
  const { t } = useTexts();
  const money = useMoney();
  const dateOf = useDate();
  const timeOf = useSaleTime();
  const summary = useApiSnapshot<SessionSummary>(`${SESSIONS_PATH}/${sessionId}`);
  const { terminal_name, opened_at = '' } = summary.data?.session ?? {};
  const title = [t('register.close'), terminal_name].filter(Boolean).join(': ');
  // Cash comes first, because it is counted first, and Enter goes on to the amounts below.
  const methods = (summary.data?.methods ?? []).toSorted((a, b) => Number(isCash(b)) - Number(isCash(a)));
  const form = useForm<ClosingValues>({ defaultValues: { description: '', notes: [] } });
  const [counts, setCounts] = useState<Record<number, number>>({});
  const rows = methods.map(method => ({
    ...method,
    // Until the cashier types an amount, it is the received one.
    counted: counts[method.session_method_id] ?? method.net_sales_amount,
  }));
  const { columns, settings } = useClosingColumns(rows, form, ({ session_method_id: key }, counted) =>
    setCounts({ ...counts, [key]: counted }),
  );

  /** Message about who closed the session, when and with how much. It can be this user, if the response was lost. */
  const closedMessageOf = ({ session, totals }: SessionSummary) =>
    t('register.wasClosed', {
      name: session?.closed_by_name ?? t('register.anotherUser'),
      time: timeOf(session?.closed_at ?? ''),
      amount: money(totals?.real_amount),
    });

  const closing = useOutboxMutation<ClosingValues, Closing>({
    change: ({ description, notes }) => {
      const methods = rows.map(({ session_method_id, net_sales_amount, counted }, index) => ({
        session_method_id,
        // The server refuses the closing if these amounts have changed.
        net_sales_amount,
        real_amount: counted,
        closing_note: notes[index],
      }));
      const body = { closing_description: description, methods };
      return { method: 'POST', path: `${SESSIONS_PATH}/${sessionId}/close`, body };
    },
    title,
    done: t('register.closed'),
    doneNote: saved => (saved.already_closed ? closedMessageOf(saved) : t('register.closedNote')),
    failed: t('register.notClosed'),
    snapshot: summary,
    onDone: onClose,
  });
  // Another window may close the register while the cashier is still counting here.
  const isGone = opened?.session_id !== sessionId && !closing.isPending;
  const closed = useRecord<SessionSummary>(SESSIONS_PATH, isGone ? sessionId : undefined).data;
  const closedNote = closed?.session?.closed_at ? closedMessageOf(closed) : undefined;
  useCloseWhenDone(t('register.closed'), closedNote, onClose);

  return (
    <FormDialog
      className="cash-closing"
      title={title}
      note={t('register.closeNote')}
      submit={t('register.close')}
      record={summary}
      isReady={rows.length > 0 && !rows.some(({ counted }) => Number.isNaN(counted))}
      saving={closing}
      onSubmit={form.handleSubmit(values => closing.mutate(values))}
      onClose={onClose}
    >
      {opened_at && dateOf(opened_at) !== dateOf(new Date()) && (
        <Notice tone="brand">{t('register.openSince', { time: timeOf(opened_at) })}</Notice>
      )}
      {children}
      <FormHead title={t('register.summary')}>{settings}</FormHead>
      <FieldTable columns={columns} rows={rows} keyOf={row => row.session_method_id} hasTotals />
      <TextField
        isWhole
        {...fieldTexts(t, 'register.remark')}
        onKeyDown={goOnWithEnter}
        {...form.register('description')}
      />
    </FormDialog>
  );
}
