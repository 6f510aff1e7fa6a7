/*
 * Requests the Android service on mount and then lets the user pause or activate it. One mutation
 * serves both cases, and its answer goes into local state, from which badge, note and button are
 * drawn.
 */
import { useMutation } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { keepServerAwake } from '../../shell/start/phone.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { FormHead } from '../../shell/ui/FormHead.tsx';
import { Badge } from '../../shell/ui/Signs.tsx';

/** Status of the Android service that keeps the phone's server running while another app is in front. */
export function AndroidServiceStatus() {
  const { t } = useTexts();
  const [isOn, setOn] = useState(false);
  // `setOn` runs after every successful call, including the one on mount, so the display follows
  // the answer and not the wish.
  const { mutate, isPending: isBusy } = useMutation({ mutationFn: keepServerAwake, onSuccess: setOn });
  // Passes no `notifyOutcome`, so opening the card shows no notification. `mutate` keeps its
  // identity between renders, so this does not repeat.
  useEffect(() => mutate(true), [mutate]);
  // Runs only for a click. For example, if a pause was wanted (`false`) but the answer is `true`,
  // the user sees the refusal.
  const notifyOutcome = (isAwake: boolean, wanted: boolean) => {
    const outcome = wanted ? 'activated' : 'paused';
    if (isAwake === wanted) {
      toastService.success(t(`workNetwork.service.${outcome}`), t(`workNetwork.service.${outcome}Desc`));
    } else toastService.error(t('workNetwork.service.refused'), t('workNetwork.service.refusedDesc'));
  };
  const offer = isOn ? 'pause' : 'activate';
  return (
    <>
      <FormHead title={t('workNetwork.service.title')} note={t(`workNetwork.service.${isOn ? 'on' : 'off'}`)}>
        <Badge tone={isOn ? 'good' : 'warn'}>
          {t(`workNetwork.service.${isOn ? 'active' : 'inactive'}`)}
        </Badge>
      </FormHead>
      <Button isBusy={isBusy} onClick={() => mutate(!isOn, { onSuccess: notifyOutcome })}>
        {t(`workNetwork.service.${isBusy ? 'updating' : offer}`)}
      </Button>
    </>
  );
}
