import { Plus, UsersRound } from 'lucide-react';
import { useState } from 'react';
import type { SessionMethod } from '../../operations/openRegister.ts';
import { toastService } from '../../shell/notifications.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import { Empty } from '../../shell/ui/Signs.tsx';
import { amountsOf } from '../bill/cart.ts';
import { mainMethod } from '../bill/payments.ts';
import type { PosTab, SplitGuest } from '../bill/posTab.ts';
import { newGuest, pendingGuests, removeSplitGuest, sharedLine } from '../bill/splitGuests.ts';
import { GuestPaymentDialog } from './GuestPaymentDialog.tsx';
import { SplitGuestCard } from './SplitGuestCard.tsx';
import './split.css';

interface SplitGuestsDialogProps {
  tab: PosTab;
  methods: readonly SessionMethod[];
  onChange: (values: Partial<PosTab>) => void;
  onClose: () => void;
}

/** The persons who share a line, each with a share and what has been paid of it. */
export function SplitGuestsDialog({ tab, methods, onChange, onClose }: SplitGuestsDialogProps) {
  const { t } = useTexts();
  const money = useMoney();
  const [payingId, setPayingId] = useState<string>();
  // The next person is likely to pay as the last one did.
  const [payment_method_id, chooseMethod] = useState<number>();
  const { splitGuests } = tab;
  const line = sharedLine(tab);
  const paying = splitGuests.find(({ id }) => id === payingId);
  const replace = (next: SplitGuest) =>
    onChange({ splitGuests: splitGuests.map(guest => (guest.id === next.id ? next : guest)) });

  const add = () => {
    const name = t('splitBill.person', { number: splitGuests.length + 1 });
    onChange({ splitGuests: [...splitGuests, newGuest(name)] });
  };
  const remove = (guest: SplitGuest) => {
    const others = removeSplitGuest(splitGuests, guest, money);
    if (!others) return toastService.error(t('common.warning'), t('splitBill.noHeirs'));
    onChange({ splitGuests: others });
    toastService.success(t('splitBill.removed'), t('splitBill.removedNote'));
  };

  return (
    <Dialog
      title={t('splitBill.guests')}
      onClose={onClose}
      footer={<Button onClick={onClose}>{t('common.close')}</Button>}
    >
      <dl className="amounts">
        <div>
          <dt>{line?.product.name}</dt>
          <dd>{money(line && amountsOf(line).total)}</dd>
        </div>
        <div>
          <dt>{t('splitBill.pending')}</dt>
          <dd>
            {pendingGuests(tab).length} {t('common.of')} {splitGuests.length}
          </dd>
        </div>
      </dl>
      {splitGuests.length === 0 && <Empty icon={UsersRound} title={t('splitBill.empty')} />}
      <ul className="guests">
        {splitGuests.map(guest => (
          <SplitGuestCard
            key={guest.id}
            guest={guest}
            methods={methods}
            onChange={replace}
            onPay={() => setPayingId(guest.id)}
            onRemove={() => remove(guest)}
          />
        ))}
      </ul>
      <Button icon={Plus} onClick={add}>
        {t('splitBill.add')}
      </Button>
      {paying && (
        <GuestPaymentDialog
          guest={paying}
          methods={methods}
          method={mainMethod([{ payment_method_id }], methods)}
          onChooseMethod={chooseMethod}
          onChange={replace}
          onClose={() => setPayingId(undefined)}
        />
      )}
    </Dialog>
  );
}
