/*
 * Lets the user state the other side of a fund movement by choosing a supplier or by typing a name
 * and document. The form's `supplier_id` switches between the two: while it is set, the typed
 * fields are not rendered, and clearing it brings them back. The supplier select is a separate
 * component, so its list is requested only for users who may read suppliers.
 */
import { RotateCw } from 'lucide-react';
import type { UseFormReturn } from 'react-hook-form';
import type { Contact } from '../../catalog/catalogTypes.ts';
import { useChoices, useDeselectDeleted } from '../../shell/records/choices.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { Options, SelectField, TextField } from '../../shell/ui/Field.tsx';
import { fieldTexts } from '../../shell/ui/fieldTexts.ts';
import type { FundMovementValues } from './fundMovementValues.ts';

type PartyProps = { form: UseFormReturn<FundMovementValues> };

/** Payer or payee of a fund movement: a supplier of the shop, or another party with a typed name. */
export function CounterpartyFields({ form }: PartyProps) {
  const { t } = useTexts();
  const { hasPermission } = usePermissions();
  return (
    <>
      {hasPermission('suppliers', 'read') && <SupplierField form={form} />}
      {!form.watch('supplier_id') && (
        <>
          <TextField
            {...fieldTexts(t, 'operationalCash.thirdParty')}
            maxLength={180}
            {...form.register('third_party_name')}
          />
          <TextField
            label={t('operationalCash.document')}
            placeholder={t('operationalCash.optional')}
            maxLength={80}
            {...form.register('third_party_document')}
          />
        </>
      )}
    </>
  );
}

function SupplierField({ form }: PartyProps) {
  const { t } = useTexts();
  const suppliers = useChoices<Contact>('/suppliers');
  // Undefined until the list has loaded, which is different from an empty array, where there are
  // no suppliers at all.
  const existing = suppliers.data?.map(({ supplier_id }) => supplier_id);
  // An id that is no longer in the list would match no option, yet it would stay in the form and
  // keep the typed fields hidden.
  useDeselectDeleted(form, 'supplier_id', existing);
  // The message and the retry button appear only while there is no list. If a later refresh fails,
  // the suppliers already loaded remain selectable. The empty option stores an empty string, which
  // counts as no supplier.
  return (
    <SelectField
      isWhole
      label={t('operationalCash.supplier')}
      error={suppliers.data ? undefined : suppliers.error?.message}
      after={
        !suppliers.data &&
        suppliers.error && (
          <IconButton
            icon={RotateCw}
            label={t('controls.retry')}
            isBusy={suppliers.isFetching}
            onClick={() => suppliers.refetch()}
          />
        )
      }
      value={form.watch('supplier_id')}
      onChange={event => form.setValue('supplier_id', event.target.value)}
    >
      <option value="">{t('operationalCash.noSupplier')}</option>
      <Options of={suppliers.data?.map(({ supplier_id, name }) => [supplier_id, name])} />
    </SelectField>
  );
}
