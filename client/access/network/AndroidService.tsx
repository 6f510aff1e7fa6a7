/*
 * Shows whether the Android service runs and offers the opposite state. The query and the mutation
 * both call `keepServerAwake`, and the cache entry under `KEY` holds the latest answer, from which
 * badge, note and button are drawn.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { toastService } from '../../shell/notifications.ts';
import { queryClient } from '../../shell/queryClient.ts';
import { keepServerAwake } from '../../shell/start/phone.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { FormHead } from '../../shell/ui/FormHead.tsx';
import { Badge } from '../../shell/ui/Signs.tsx';

const KEY = ['own-server'];

/** Whether Android lets the phone's server run while another app is in front. */
export function AndroidService() {
  const { t } = useTexts();
  // Counts as off until the first answer arrives.
  const { data: isOn = false, isFetching } = useQuery({
    queryKey: KEY,
    // Reading the state is also a request to switch the service on: the answer tells whether it
    // runs afterwards.
    queryFn: () => keepServerAwake(true),
  });
  const change = useMutation({
    mutationFn: keepServerAwake,
    // `wanted` is the value given to `mutate`, `isAwake` the state that resulted. They differ if
    // the request had no effect.
    onSuccess: (isAwake, wanted) => {
      // Stores the answer directly, because invalidating the query would run
      // `keepServerAwake(true)` and undo a pause.
      queryClient.setQueryData(KEY, isAwake);
      const outcome = wanted ? 'activated' : 'paused';
      if (isAwake === wanted) {
        toastService.success(t(`workNetwork.service.${outcome}`), t(`workNetwork.service.${outcome}Desc`));
      } else toastService.error(t('workNetwork.service.refused'), t('workNetwork.service.refusedDesc'));
    },
  });
  const isBusy = isFetching || change.isPending;
  const offer = isOn ? 'pause' : 'activate';
  return (
    <>
      <FormHead title={t('workNetwork.service.title')} note={t(`workNetwork.service.${isOn ? 'on' : 'off'}`)}>
        <Badge tone={isOn ? 'good' : 'warn'}>
          {t(`workNetwork.service.${isOn ? 'active' : 'inactive'}`)}
        </Badge>
      </FormHead>
      <Button isBusy={isBusy} onClick={() => change.mutate(!isOn)}>
        {t(`workNetwork.service.${isBusy ? 'updating' : offer}`)}
      </Button>
    </>
  );
}
