import { type ComponentType, useEffect, useState } from 'react';
import { toastService } from '../notifications.ts';
import { currentTexts } from '../texts/useTexts.ts';
import './dialog.css';

type LazyDialogProps<Props> = Props & { load: () => Promise<{ default: ComponentType<Props> }> };

/** Dialog whose code is loaded when it opens. If that fails, it shows a notification, and the screen stays usable. */
export function LazyDialog<Props extends { onClose: () => void }>({ load, ...rest }: LazyDialogProps<Props>) {
  const props = rest as unknown as Props;
  const [Dialog, setDialog] = useState<ComponentType<Props>>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the dialog stays the one that was opened
  useEffect(() => {
    load().then(
      module => setDialog(() => module.default),
      () => {
        const { t } = currentTexts();
        toastService.error(t('common.error'), t('common.unexpectedError'));
        props.onClose();
      },
    );
  }, []);
  return Dialog ? <Dialog {...props} /> : <div className="backdrop" />;
}
