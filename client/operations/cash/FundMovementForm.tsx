import { useRef } from 'react';
import { useForm } from 'react-hook-form';
import { useChange } from '../../shell/records/changes.ts';
import { withTyped } from '../../shell/records/recordValues.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { CardHead } from '../../shell/ui/CardHead.tsx';
import { Badge, UnreadCard } from '../../shell/ui/Signs.tsx';
import { FundMovementFields } from './FundMovementFields.tsx';
import {
  choicesOf,
  type FundMovementValues,
  fundMovementOf,
  NO_DETAILS,
  newFundMovement,
} from './fundMovementValues.ts';
import type { OperationalCycle } from './funds.ts';
import { MOVEMENTS } from './operationalCash.ts';
import { useFundMovementLists } from './useFundMovementLists.ts';

interface FundMovementFormProps {
  cycle: OperationalCycle;
  actions: readonly string[];
}

/** Form to record money that enters or leaves a fund. */
export function FundMovementForm({ cycle, actions }: FundMovementFormProps) {
  const { t } = useTexts();
  const { reading, lists } = useFundMovementLists(cycle.terminal_id);
  const form = useForm({ defaultValues: newFundMovement });
  const submitted = useRef(newFundMovement);
  const choices = choicesOf(form.watch(), lists, actions);
  const { type, fund, category, method } = choices;
  const booking = useChange<FundMovementValues>({
    change: values => ({ method: 'POST', path: MOVEMENTS, body: fundMovementOf(values, choices, cycle) }),
    title: ({ amount }) => `${t(`operationalCash.types.${type}`)}, ${fund?.name}: ${amount}`,
    done: t('operationalCash.booked'),
    doneNote: t('operationalCash.bookedNote'),
    failed: t('operationalCash.notBooked'),
    onDone: () => {
      const next = { ...submitted.current, ...NO_DETAILS };
      // Keeps what the user has already typed for the next movement.
      form.reset(withTyped(next, form.getValues(), submitted.current));
      // On touch screens, the focus would open the keyboard, which hides the list.
      if (!form.getValues('amount') && matchMedia('(pointer: fine)').matches) form.setFocus('amount');
    },
  });

  const book = form.handleSubmit(values => {
    submitted.current = values;
    booking.mutate(values);
  });

  return (
    <section className="card">
      <CardHead
        isPart
        title={t('operationalCash.newMovement')}
        note={[fund?.name, category?.name].filter(Boolean).join(' · ')}
      >
        <Badge>{t(`operationalCash.types.${type}`)}</Badge>
      </CardHead>
      {!reading.data ? (
        <UnreadCard of={reading} />
      ) : (
        <form className="form" onSubmit={book} noValidate>
          <FundMovementFields form={form} choices={choices} />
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
