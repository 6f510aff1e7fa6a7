import { Wallet } from 'lucide-react';
import { useForm } from 'react-hook-form';
import type { OpenRegister, SessionSummary } from '../../operations/openRegister.ts';
import type { Terminal } from '../../operations/terminalTypes.ts';
import { useOutboxMutation } from '../../shell/outbox/useOutboxMutation.ts';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { TextField } from '../../shell/ui/Field.tsx';
import { FieldTable } from '../../shell/ui/FieldTable.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import { readAmount } from '../../shell/values/amounts.ts';
import { EmptyStateWithLink } from '../EmptyStateWithLink.tsx';
import { useWayBack } from '../useWayBack.ts';
import { groupRegistersForOpening, openingMethodsOf, type RegisterMethod } from './registerSessionForm.ts';
import { useCloseWhenDone } from './useCloseWhenDone.ts';
import { keyOfRegister, type OpeningValues, useOpeningColumns } from './useOpeningColumns.tsx';
import './register.css';

type Opening = SessionSummary & { already_open: boolean };

interface OpenRegisterDialogProps {
  terminalId: string;
  /** Open session of the terminal, if there is one. */
  opened: OpenRegister | undefined;
  /** Says that the terminal is not the one where the cashier works, if it is another one. */
  otherTillNote: string | undefined;
  onClose: () => void;
}

/**
 * Opens the registers of a terminal with the initial amount of each. Nothing can be sold before, so closing the dialog
 * leaves the sale screen.
 */
export function OpenRegisterDialog(props: OpenRegisterDialogProps) {
  const { terminalId, opened, otherTillNote, onClose } = props;
  const { t } = useTexts();
  const money = useMoney();
  const goBack = useWayBack();
  const mayAddRegisters = usePermissions().hasPermission('posTerminals', 'update');
  const registers = useApiQuery<RegisterMethod[]>(`/pos-cash/registers?terminal_id=${terminalId}`);
  const terminal = useApiQuery<Terminal>(`/pos-terminals/${terminalId}`).data;
  const title = [t('register.open'), terminal?.display_name].filter(Boolean).join(': ');
  const rows = groupRegistersForOpening(registers.data ?? []);
  const hasRows = rows.length > 0;
  const form = useForm<OpeningValues>({ defaultValues: { description: t('register.opening') } });
  const columns = useOpeningColumns(form, rows);
  /** Message that the session was open already, with its initial amount: the one counted here was not stored. */
  const openedMessageOf = ({ totals }: Pick<OpenRegister, 'totals'>) =>
    t('register.wasOpen', { base: money(totals?.opening_amount) });

  const opening = useOutboxMutation<OpeningValues, Opening>({
    change: ({ description, registers: typed }) => {
      const methods = rows.flatMap(row => {
        const { base = '', note = '' } = typed[keyOfRegister(row)] ?? {};
        return openingMethodsOf(row, readAmount(base) ?? 0, note);
      });
      const body = { terminal_id: Number(terminalId), opening_description: description, methods };
      return { method: 'POST', path: '/pos-cash/sessions/open', body };
    },
    title,
    done: t('register.opened'),
    doneNote: saved => (saved.already_open ? openedMessageOf(saved) : t('register.openedNote')),
    failed: t('register.notOpened'),
    onDone: onClose,
  });
  // Another window may open the registers while the cashier is still counting here.
  const isOpenedElsewhere = opened !== undefined && !opening.isPending;
  useCloseWhenDone(t('register.opened'), isOpenedElsewhere ? openedMessageOf(opened) : undefined, onClose);

  return (
    <FormDialog
      className="cash-opening"
      title={title}
      note={t('register.openNote')}
      submit={t('register.open')}
      record={registers}
      isReady={hasRows}
      saving={opening}
      onSubmit={form.handleSubmit(values => opening.mutate(values))}
      onClose={() => {
        // Closed first, because going back returns to a dialog that is open.
        onClose();
        goBack();
      }}
      wayOut={t('sale.back')}
    >
      {otherTillNote && <Notice tone="warn">{otherTillNote}</Notice>}
      {hasRows ? (
        <>
          <FieldTable columns={columns} rows={rows} keyOf={({ key }) => key} />
          <TextField
            isWhole
            label={t('register.description')}
            placeholder={t('register.opening')}
            {...form.register('description')}
          />
        </>
      ) : (
        <EmptyStateWithLink
          icon={Wallet}
          title="register.none"
          link={mayAddRegisters && { to: '/pos-terminals', text: 'sale.terminals' }}
        />
      )}
    </FormDialog>
  );
}
