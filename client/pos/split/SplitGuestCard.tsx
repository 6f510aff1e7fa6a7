import { HandCoins, Undo2, UserMinus } from 'lucide-react';
import type { SessionMethod } from '../../operations/openRegister.ts';
import { toastService } from '../../shell/notifications.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button, IconButton } from '../../shell/ui/Button.tsx';
import { AmountField, TextField } from '../../shell/ui/Field.tsx';
import { Badge } from '../../shell/ui/Signs.tsx';
import { writeAmount } from '../../shell/values/amounts.ts';
import { findMethod } from '../bill/payments.ts';
import type { SplitGuest } from '../bill/posTab.ts';
import { type Guest, isPending } from '../bill/splitGuests.ts';

interface SplitGuestCardProps {
  guest: Guest;
  methods: readonly SessionMethod[];
  onChange: (values: (guest: Guest) => Partial<SplitGuest>) => void;
  onPay: () => void;
  onRemove: () => void;
}

/** One person: the share, what was paid of it, and what can be done about it. */
export function SplitGuestCard({ guest, methods, onChange, onPay, onRemove }: SplitGuestCardProps) {
  const { t } = useTexts();
  const money = useMoney();
  const { name, amount, share, paid, balance } = guest;
  const hasPaid = guest.payments.length > 0;
  const isOwing = isPending(guest);
  const undo = () => {
    onChange(({ payments }) => ({ payments: payments.slice(0, -1) }));
    toastService.success(t('splitBill.undone'), t('splitBill.undoneNote', { name }));
  };
  return (
    <li>
      <div className="pair">
        <TextField
          label={t('splitBill.name')}
          value={name}
          onChange={event => onChange(() => ({ name: event.target.value }))}
        />
        <AmountField
          label={t('splitBill.amount')}
          placeholder={writeAmount(share ?? 0)}
          value={amount}
          error={share === undefined ? t('controls.badAmount') : undefined}
          onChange={event => onChange(() => ({ amount: event.target.value }))}
        />
      </div>
      <p className="marks">
        <Badge tone={isOwing ? 'warn' : 'good'}>
          {t(isOwing ? 'splitBill.isPending' : 'splitBill.isPaid')}
        </Badge>
        <span>
          {t('splitBill.paid')} {money(paid)}
        </span>
        <strong>
          {t('splitBill.balance')} {money(balance)}
        </strong>
      </p>
      <GuestPayments guest={guest} methods={methods} />
      <div className="line">
        <Button kind="soft" icon={HandCoins} disabled={!isOwing} onClick={onPay}>
          {t('splitBill.charge')}
        </Button>
        <Button icon={Undo2} disabled={!hasPaid} onClick={undo}>
          {t('splitBill.undo')}
        </Button>
        <IconButton icon={UserMinus} label={t('splitBill.remove')} disabled={hasPaid} onClick={onRemove} />
      </div>
    </li>
  );
}

/** The payments of a person, the first one first. */
export function GuestPayments({ guest, methods }: Pick<SplitGuestCardProps, 'guest' | 'methods'>) {
  const { t } = useTexts();
  const money = useMoney();
  if (guest.payments.length === 0) return null;
  return (
    <ul className="marks">
      {guest.payments.map(({ id, payment_method_id, amount }) => (
        <li key={id}>
          <Badge>
            {findMethod(methods, payment_method_id)?.payment_method_name ??
              `${t('checkout.method')} ${payment_method_id}`}{' '}
            {money(amount)}
          </Badge>
        </li>
      ))}
    </ul>
  );
}
