import { CreditCard } from 'lucide-react';
import { useList } from '../shell/records/lists.ts';
import { RecordsScreen, recordTexts } from '../shell/records/RecordsScreen.tsx';
import { useRights } from '../shell/session/rights.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Badge } from '../shell/ui/Signs.tsx';
import { PaymentMethodModal } from './PaymentMethodModal.tsx';
import { paymentMethodTypeLabel } from './paymentMethodTypes.ts';
import type { PaymentMethod } from './terminalTypes.ts';

export default function PaymentMethodsScreen() {
  const { t } = useTexts();
  const list = useList<PaymentMethod>('/payment-methods', { parameters: { sortBy: 'payment_method_id' } });
  const typeOf = ({ type }: PaymentMethod) => paymentMethodTypeLabel(t, type);
  const statusOf = ({ is_active }: PaymentMethod) => (
    <Badge tone={is_active ? 'good' : undefined}>
      {t(is_active ? 'paymentMethods.active' : 'paymentMethods.inactive')}
    </Badge>
  );

  return (
    <RecordsScreen
      list={list}
      idOf={row => row.payment_method_id}
      icon={CreditCard}
      rights={useRights('paymentMethods')}
      texts={{
        ...recordTexts(t, 'paymentMethods'),
        name: t('paymentMethods.paymentMethodName'),
        add: t('paymentMethods.addPaymentMethod'),
        view: t('modals.paymentMethod.viewTitle'),
        empty: t('paymentMethods.noPaymentMethods'),
        notFound: t('modals.paymentMethod.notFound'),
      }}
      columns={[
        { title: t('paymentMethods.type'), place: 'figure', cell: typeOf },
        { title: t('paymentMethods.status'), place: 'detail', cell: statusOf },
      ]}
      detailsOf={row => [
        [t('modals.paymentMethod.name'), row.name],
        [t('fallback.id'), `#${row.payment_method_id}`],
        [t('modals.paymentMethod.typeLabel'), typeOf(row)],
        [t('modals.paymentMethod.statusLabel'), statusOf(row)],
        [t('modals.paymentMethod.companyLabel'), row.company?.name],
      ]}
      editor={(row, close) => <PaymentMethodModal id={row?.payment_method_id} onClose={close} />}
    />
  );
}
