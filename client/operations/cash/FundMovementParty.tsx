/*
 * Asks for the other party of a movement. A selected supplier hides the typed name and document,
 * which matches `fundMovementBodyOf`: it sends either the supplier or the typed details, never
 * both.
 */
import type { UseFormReturn } from 'react-hook-form';
import type { Contact } from '../../catalog/records.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { asked } from '../../shell/ui/asked.ts';
import { Options, SelectField, TextField } from '../../shell/ui/Field.tsx';
import type { FundMovementValues } from './fundMovementValues.ts';

export interface FundMovementPartyProps {
  /**
   * Shared with the other fields of the movement, so what is entered here is submitted and cleared
   * together with them.
   */
  form: UseFormReturn<FundMovementValues>;
  /** None for those who may not see them. */
  suppliers: readonly Contact[] | undefined;
}

/** Who paid, or was paid: a supplier of the shop, or somebody whose name is typed. */
export function FundMovementParty({ form, suppliers }: FundMovementPartyProps) {
  const { t } = useTexts();
  // Hiding the typed fields does not clear them, because the form keeps the values of unmounted
  // fields. A name typed before a supplier was selected is back when the supplier is deselected,
  // and is left out of the request in between.
  return (
    <>
      {suppliers && (
        <SelectField isWhole label={t('operationalCash.supplier')} {...form.register('supplier_id')}>
          <option value="">{t('operationalCash.noSupplier')}</option>
          <Options of={suppliers.map(({ supplier_id, name }) => [supplier_id, name])} />
        </SelectField>
      )}
      {!form.watch('supplier_id') && (
        <>
          <TextField
            {...asked(t, 'operationalCash.thirdParty')}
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
