import { CreditCard } from 'lucide-react';
import { RecordsScreen } from '../shell/RecordsScreen.tsx';
import type { PaymentMethod } from '../shell/records.ts';
import { useRights } from '../shell/rights.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import type { Column } from '../shell/ui/DataTable.tsx';
import { DetailsDialog } from '../shell/ui/DetailsDialog.tsx';
import { Badge } from '../shell/ui/Signs.tsx';
import { PaymentMethodModal } from './PaymentMethodModal.tsx';

export default function PaymentMethodsScreen() {
  const { t } = useTexts();
  const rights = useRights('paymentMethods');
  const typeOf = ({ type }: PaymentMethod) => t(`paymentMethods.types.${type}`);
  const statusOf = ({ is_active }: PaymentMethod) => (
    <Badge tone={is_active ? 'good' : undefined}>
      {t(is_active ? 'paymentMethods.active' : 'paymentMethods.inactive')}
    </Badge>
  );
  const columns: Column<PaymentMethod>[] = [
    {
      title: t('paymentMethods.paymentMethodName'),
      place: 'item-cell',
      cell: row => <strong>{row.name}</strong>,
    },
    { title: t('paymentMethods.type'), cell: typeOf },
    { title: t('paymentMethods.status'), place: 'detail', cell: statusOf },
  ];

  return (
    <RecordsScreen<PaymentMethod>
      path="/payment-methods"
      idOf={row => row.payment_method_id}
      sortBy="payment_method_id"
      icon={CreditCard}
      rights={rights}
      columns={columns}
      texts={{
        title: t('navigation.paymentMethods'),
        noun: t('navigation.paymentMethods'),
        search: t('paymentMethods.searchPlaceholder'),
        add: t('paymentMethods.addPaymentMethod'),
        empty: t('paymentMethods.noPaymentMethods'),
        emptyNote: t('paymentMethods.emptyNote'),
        remove: t('paymentMethods.deleteConfirmTitle'),
        removeNote: name => t('paymentMethods.deleteConfirmDesc', { name }),
        removed: t('paymentMethods.deleteSuccessDesc'),
      }}
      editor={(row, close) => <PaymentMethodModal id={row?.payment_method_id} onClose={close} />}
      viewer={(row, close) => (
        <DetailsDialog
          title={t('modals.paymentMethod.viewTitle')}
          onClose={close}
          details={[
            [t('modals.paymentMethod.name'), row.name],
            [t('modals.paymentMethod.typeLabel'), typeOf(row)],
            [t('modals.paymentMethod.statusLabel'), statusOf(row)],
          ]}
        />
      )}
    />
  );
}
