/*
 * Books money into or out of a fund of an open cycle. On each render the raw form values go
 * through `fundMovementChoicesOf`, which resolves them to rows that the user may pick. The card
 * note, the request body and the submit button work with these resolved rows, not with the raw
 * ids. A submit hands the values to the outbox mutation, and a success clears the details so that
 * a similar movement can follow.
 */
import { useEffect } from 'react';
import { useForm } from 'react-hook-form';
import { useOutboxMutation } from '../../shell/outbox/useOutboxMutation.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { CardHead } from '../../shell/ui/CardHead.tsx';
import { Form } from '../../shell/ui/Form.tsx';
import { Badge, LoadingOrFailureCard } from '../../shell/ui/Signs.tsx';
import { FundMovementFields } from './FundMovementFields.tsx';
import {
  EMPTY_DETAILS,
  type FundMovementValues,
  fundMovementBodyOf,
  fundMovementChoicesOf,
  newFundMovement,
} from './fundMovementValues.ts';
import type { OperationalCycle } from './fundTypes.ts';
import { MOVEMENTS_PATH } from './operationalCash.ts';
import { useFundMovementOptions } from './useFundMovementOptions.ts';

interface FundMovementFormProps {
  cycle: OperationalCycle;
  actions: readonly string[];
}

/** Form to record money that enters or leaves a fund. */
export function FundMovementForm({ cycle, actions }: FundMovementFormProps) {
  const { t } = useTexts();
  const { reading, lists } = useFundMovementOptions(cycle.terminal_id);
  const form = useForm({ defaultValues: newFundMovement });
  // `watch()` without arguments follows all fields, so the choices are resolved again after each
  // change. Example: a selected category has the default type OUT and the user switches to IN. The
  // category no longer fits, `category` becomes undefined, and the button stays disabled until
  // another one is picked.
  const choices = fundMovementChoicesOf(form.watch(), lists, actions);
  const { type, fund, category, method } = choices;
  const booking = useOutboxMutation<FundMovementValues>({
    // The ids come from `choices`, not from `values`: an untouched fund field still holds '',
    // while `choices.fund` is already the first fund that the user may record into.
    change: values => ({
      method: 'POST',
      path: MOVEMENTS_PATH,
      body: fundMovementBodyOf(values, choices, cycle),
    }),
    title: ({ amount }) => `${t(`operationalCash.types.${type}`)}, ${fund?.name}: ${amount}`,
    done: t('operationalCash.booked'),
    doneNote: t('operationalCash.bookedNote'),
    failed: t('operationalCash.notBooked'),
    // The order of the spreads matters: the empty details must come last to overwrite the current
    // values. Type, fund, category and method survive.
    onDone: () => form.reset({ ...form.getValues(), ...EMPTY_DETAILS }),
  });
  // Depends on `isSuccess`, so that renders caused by typing do not pull the focus back to the
  // amount.
  useEffect(() => {
    // On touch screens, the focus would open the keyboard, which hides the list.
    if (booking.isSuccess && matchMedia('(pointer: fine)').matches) form.setFocus('amount');
  }, [booking.isSuccess, form]);

  return (
    <section className="card">
      <CardHead
        isPart
        title={t('operationalCash.newMovement')}
        note={[cycle.terminal_name, fund?.name, category?.name].filter(Boolean).join(' · ')}
      >
        <Badge>{t(`operationalCash.types.${type}`)}</Badge>
      </CardHead>
      {!reading.data ? (
        <LoadingOrFailureCard of={reading} />
      ) : (
        <Form
          className="form"
          saving={booking}
          onSubmit={form.handleSubmit(values => booking.mutate(values))}
        >
          <FundMovementFields form={form} choices={choices} />
          <div className="field whole">
            <Button
              kind="primary"
              type="submit"
              isBusy={booking.isPending}
              disabled={!fund || !category || !method}
            >
              {t(booking.isPending ? 'operationalCash.booking' : 'operationalCash.book')}
            </Button>
            {/* Has its line also without a reason: the button must stay under the pointer for another try. */}
            <p className="error">{booking.error?.message ?? '\u00A0'}</p>
          </div>
        </Form>
      )}
    </section>
  );
}
