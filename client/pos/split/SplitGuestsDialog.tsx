import { Plus, UsersRound } from 'lucide-react';
import { createStore } from '../../shell/createStore.ts';
import { toastService } from '../../shell/notifications.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import { Empty } from '../../shell/ui/Signs.tsx';
import { writeAmount } from '../../shell/values/amounts.ts';
import { AmountList } from '../AmountList.tsx';
import type { BillDialogProps } from '../bill/bill.ts';
import { amountsOf } from '../bill/cart.ts';
import { mainMethod } from '../bill/payments.ts';
import {
  editGuest,
  type Guest,
  guestsOf,
  isPending,
  newGuest,
  removeSplitGuest,
  sharedLine,
} from '../bill/splitGuests.ts';
import { SplitGuestCard } from './SplitGuestCard.tsx';
import './split.css';

/**
 * Payment method chosen for the last guest of an account. It outlasts the dialog, because the next guest is likely to use
 * it, too.
 */
const chosenMethod = createStore<{ payment_method_id: number; accountId: string } | undefined>(undefined);

/** Guests who share a line, each with the share and its payments. */
export function SplitGuestsDialog({ bill, methods, onEdit, onClose }: BillDialogProps) {
  const { t } = useTexts();
  const money = useMoney();
  const chosen = chosenMethod.use();
  const { currency } = bill;
  const guests = guestsOf(bill, currency);
  const line = sharedLine(bill);

  const add = () => {
    const guest = newGuest(t('splitBill.person', { number: guests.length + 1 }), writeAmount(0));
    onEdit(tab => ({ ...tab, splitGuests: [...tab.splitGuests, guest] }));
  };
  const remove = ({ id }: Guest) => {
    if (!removeSplitGuest(bill, id, currency))
      return toastService.error(t('common.warning'), t('splitBill.noHeirs'));
    onEdit(tab => removeSplitGuest(tab, id, currency) ?? tab);
    toastService.success(t('splitBill.removed'), t('splitBill.removedNote'));
  };

  return (
    <Dialog
      title={t('splitBill.guests')}
      onClose={onClose}
      footer={<Button onClick={onClose}>{t('common.close')}</Button>}
    >
      <AmountList
        rows={[
          [line?.product.name, money(line && amountsOf(line).total)],
          [t('splitBill.pending'), `${guests.filter(isPending).length} ${t('common.of')} ${guests.length}`],
        ]}
      />
      {guests.length === 0 && <Empty icon={UsersRound} title={t('splitBill.empty')} />}
      <ul className="guests">
        {guests.map(guest => (
          <SplitGuestCard
            key={guest.id}
            guest={guest}
            methods={methods}
            onChange={values => onEdit(tab => editGuest(tab, guest.id, currency, values))}
            method={mainMethod(chosen?.accountId === bill.id ? [chosen] : [], methods)}
            onChooseMethod={payment_method_id => chosenMethod.set({ payment_method_id, accountId: bill.id })}
            onRemove={() => remove(guest)}
          />
        ))}
      </ul>
      <Button icon={Plus} onClick={add}>
        {t('splitBill.add')}
      </Button>
    </Dialog>
  );
}
