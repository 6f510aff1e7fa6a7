/*
 * Offers one button and one dialog for both starting and ending a cycle; whether `cycle` is given
 * decides the texts, the fields and the request. The dialog is mounted only while it is open, so
 * each opening begins with an empty form. Before a cycle ends, the fund balances are loaded for
 * users who may see them, shown in a warning and sent along with the closing note. Saving goes
 * through the outbox mutation, which closes the dialog when done.
 */
import { useState } from 'react';
import { useForm } from 'react-hook-form';
import { useOutboxMutation } from '../../shell/outbox/useOutboxMutation.ts';
import { useSnapshot } from '../../shell/records/useSnapshot.ts';
import { fieldsOf } from '../../shell/records/validationRules.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { TextArea } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { AmountField } from '../../shell/ui/NumberField.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import { amountError, isUnreadable, readAmount } from '../../shell/values/amounts.ts';
import { canSeeFunds } from './fundMovementValues.ts';
import type { OperationalCycle } from './fundTypes.ts';
import { CYCLES_PATH, readFundBalances, useCanRecordMovements } from './operationalCash.ts';

interface CycleButtonProps {
  terminal: Pick<OperationalCycle, 'terminal_id' | 'terminal_name'>;
  /** Actions that the user may perform with the cash of the terminal. */
  actions: readonly string[];
  /** Cycle to end; undefined to start a new one. */
  cycle?: OperationalCycle;
}

/** Starts or ends an operational cycle: an accounting period of a terminal's cash. Neither moves any money. */
export function CycleButton(props: CycleButtonProps) {
  const { t } = useTexts();
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Button kind={props.cycle ? undefined : 'primary'} onClick={() => setOpen(true)}>
        {t(props.cycle ? 'operationalCash.end.action' : 'operationalCash.start.action')}
      </Button>
      {isOpen && <OperationalCycleDialog {...props} onClose={() => setOpen(false)} />}
    </>
  );
}

function OperationalCycleDialog(props: CycleButtonProps & { onClose: () => void }) {
  const { terminal, actions, cycle, onClose } = props;
  const { t } = useTexts();
  const form = useForm({ defaultValues: { base: '', note: '' } });
  // Prefix of the text keys. Both groups must have the same endings, such as `title`, `action` and
  // `failed`, since the keys are put together from it.
  const words = cycle ? 'operationalCash.end' : 'operationalCash.start';
  const title = `${t(`${words}.title`)}: ${terminal.terminal_name}`;
  const canRecord = useCanRecordMovements(actions);
  const money = useMoney();
  // Without this right the balances are not requested, and the dialog neither waits for them nor
  // lists them.
  const hasFunds = canSeeFunds(actions);
  const funds = useSnapshot({
    queryKey: [CYCLES_PATH, cycle?.cycle_id, 'balances'],
    // The query is enabled only with a cycle, so the id is defined whenever this runs as part of
    // it.
    queryFn: () => readFundBalances(cycle?.cycle_id),
    enabled: hasFunds && cycle !== undefined,
  });
  // One text per fund, its name followed by the formatted balance, later joined with dots. It
  // stays undefined without data, which selects the warning that names no amounts.
  const balances = funds.data?.map(({ name, balance }) => `${name} ${money(balance)}`);
  const saving = useOutboxMutation({
    change: ({ base, note }: { base: string; note: string }) => {
      // A note made up only of spaces is sent as undefined, not as an empty text.
      const text = note.trim() || undefined;
      // Worked out in both cases but sent only when starting. The base becomes 0 if no amount can
      // be read from the field; the field's validator runs earlier, so that unreadable text is
      // reported and not turned into 0.
      const opening = { terminal_id: terminal.terminal_id, opening_base_amount: readAmount(base) ?? 0 };
      return {
        method: 'POST',
        path: cycle ? `${CYCLES_PATH}/${cycle.cycle_id}/close` : `${CYCLES_PATH}/open`,
        body: cycle ? { closing_note: text, balances: funds.data } : { ...opening, opening_note: text },
      };
    },
    title,
    done: t(`${words}.done`),
    // The note is about fund movements, which a user who may start a cycle cannot always record.
    doneNote: cycle || canRecord ? t(`${words}.doneNote`) : undefined,
    failed: t(`${words}.failed`),
    snapshot: funds,
    onDone: onClose,
  });

  // The form is validated before `mutate` is called. When a cycle ends, the base field is not
  // rendered, so the note is the only input.
  return (
    <FormDialog
      title={title}
      note={t(`${words}.note`)}
      submit={t(saving.isPending ? 'operationalCash.processing' : `${words}.action`)}
      // The user can end the cycle only after its balances have been loaded.
      record={cycle && hasFunds ? funds : undefined}
      saving={saving}
      onSubmit={form.handleSubmit(values => saving.mutate(values))}
      onClose={onClose}
    >
      {cycle ? (
        <div className="whole">
          <Notice tone="warn">
            {balances
              ? t('operationalCash.end.leaves', { balances: balances.join(' · ') })
              : t('operationalCash.end.leavesUnseen')}
          </Notice>
        </div>
      ) : (
        <>
          <div className="whole">
            <Notice tone="brand">{t('operationalCash.start.includes')}</Notice>
          </div>
          <AmountField
            isWhole
            label={t('operationalCash.openingBase')}
            {...fieldsOf(form)('base', {
              // Readable text passes as `true`; otherwise the result of `amountError` becomes the
              // message of the field.
              validate: text => !isUnreadable(text) || amountError(text, t, 'operationalCash.badBase'),
            })}
          />
        </>
      )}
      <TextArea
        label={t(`${words}.remark`)}
        placeholder={t('operationalCash.optional')}
        {...form.register('note')}
      />
    </FormDialog>
  );
}
