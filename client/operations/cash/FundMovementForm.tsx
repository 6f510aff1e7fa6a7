import { useForm } from 'react-hook-form';
import { useChange } from '../../shell/records/changes.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Badge, Failure, SkeletonLines } from '../../shell/ui/Signs.tsx';
import { FundMovementFields } from './FundMovementFields.tsx';
import {
  choicesOf,
  type FundMovementValues,
  fundMovementOf,
  NO_DETAILS,
  newFundMovement,
} from './fundMovementValues.ts';
import { MOVEMENTS } from './operationalCash.ts';
import type { OperationalCycle } from './records.ts';
import { useFundMovementLists } from './useFundMovementLists.ts';

interface FundMovementFormProps {
  cycle: OperationalCycle;
  actions: readonly string[];
}

/** Puts money into a fund, or takes it out. */
export function FundMovementForm({ cycle, actions }: FundMovementFormProps) {
  const { t } = useTexts();
  const { reading, lists } = useFundMovementLists(cycle.terminal_id);
  const form = useForm({ defaultValues: newFundMovement });
  const choices = choicesOf(form.watch(), lists, actions);
  const { type, fund, category, method } = choices;
  const booking = useChange<FundMovementValues>({
    change: values => ({ method: 'POST', path: MOVEMENTS, body: fundMovementOf(values, choices, cycle) }),
    title: ({ amount }) => `${t(`operationalCash.types.${type}`)}, ${fund?.name}: ${amount}`,
    done: t('operationalCash.booked'),
    doneNote: t('operationalCash.bookedNote'),
    failed: t('operationalCash.notBooked'),
    onDone: () => {
      form.reset({ ...form.getValues(), ...NO_DETAILS });
      // A finger would only call up the keyboard, which hides the list.
      if (matchMedia('(pointer: fine)').matches) form.setFocus('amount');
    },
  });
  const isLoaded = reading.data !== undefined;

  return (
    <section className="card">
      <div className="list-head">
        <div>
          <h2 className="title">{t('operationalCash.newMovement')}</h2>
          {isLoaded && <p className="note">{[fund?.name, category?.name].filter(Boolean).join(' · ')}</p>}
        </div>
        {isLoaded && <Badge>{t(`operationalCash.types.${type}`)}</Badge>}
      </div>
      {!isLoaded && reading.error ? (
        <Failure of={reading} />
      ) : (
        <form className="form" onSubmit={form.handleSubmit(values => booking.mutate(values))} noValidate>
          {isLoaded ? <FundMovementFields form={form} choices={choices} /> : <SkeletonLines />}
          <Button
            kind="primary"
            type="submit"
            className="whole"
            isBusy={booking.isPending}
            disabled={!fund || !category || !method}
          >
            {t(booking.isPending ? 'operationalCash.booking' : 'operationalCash.book')}
          </Button>
        </form>
      )}
    </section>
  );
}
