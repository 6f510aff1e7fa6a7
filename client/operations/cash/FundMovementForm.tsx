import { useForm } from 'react-hook-form';
import { toastService } from '../../shell/notifications.ts';
import { refresh, useChange } from '../../shell/records/changes.ts';
import { request } from '../../shell/session/api.ts';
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
  /** An earlier version of what stands here has been booked, so that a new form has to take its place. */
  onUsedUp: () => void;
}

/** Puts money into a fund, or takes it out. */
export function FundMovementForm({ cycle, actions, onUsedUp }: FundMovementFormProps) {
  const { t } = useTexts();
  const { reading, lists } = useFundMovementLists(cycle.terminal_id);
  const form = useForm({ defaultValues: newFundMovement });
  const choices = choicesOf(form.watch(), lists, actions);
  const { type, fund, category, method } = choices;
  const booking = useChange<FundMovementValues>({
    change: (values, request_id) => {
      const body = { ...fundMovementOf(values, choices, cycle), request_id };
      return request(MOVEMENTS, { method: 'POST', body });
    },
    refreshes: [MOVEMENTS],
    done: t('operationalCash.booked'),
    doneNote: t('operationalCash.bookedNote'),
    failed: t('operationalCash.notBooked'),
    onRefused: (_, status) => {
      if (status !== 409) return false;
      toastService.error(t('operationalCash.notBooked'), t('operationalCash.bookedBefore'));
      onUsedUp();
      return true;
    },
    onDone: () => {
      form.reset({ ...form.getValues(), ...NO_DETAILS });
      // A finger would only call up the keyboard, which hides the list.
      if (matchMedia('(pointer: fine)').matches) form.setFocus('amount');
    },
  });
  // Where only the answer was lost, the list tells that the money has moved.
  const showFunds = { onError: () => refresh(MOVEMENTS) };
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
        <form
          className="form"
          onSubmit={form.handleSubmit(values => booking.mutate(values, showFunds))}
          noValidate
        >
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
