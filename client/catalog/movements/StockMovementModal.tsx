import { useForm } from 'react-hook-form';
import { useOutboxMutation } from '../../shell/outbox/useOutboxMutation.ts';
import { useChoices } from '../../shell/records/choices.ts';
import { combineQueries } from '../../shell/records/lists.ts';
import { fieldsOf } from '../../shell/records/validationRules.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Options, SelectField, TextArea } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import type { Location, ProductChoice } from '../catalogTypes.ts';
import { LotFields } from './LotFields.tsx';
import { MovementQuantityField } from './MovementQuantityField.tsx';
import {
  isIncomingOnly,
  MANUAL_TYPES,
  type MovementPreset,
  type MovementValues,
  movementBodyOf,
  newMovement,
  selectPropsOf,
} from './movementForm.ts';
import { ProductLocationFields } from './ProductLocationFields.tsx';

interface StockMovementModalProps {
  /** Preset values, which cannot be changed here. */
  prefillData: Partial<MovementPreset>;
  onClose: () => void;
}

/** Dialog for a manual stock movement. Sales record their own. */
export function StockMovementModal({ prefillData, onClose }: StockMovementModalProps) {
  const { t } = useTexts();
  const form = useForm({ defaultValues: newMovement(prefillData) });
  const [type, direction] = form.watch(['reference_type', 'movement_type']);
  const isOut = direction === 'OUT';
  const products = useChoices<ProductChoice>('/products');
  const locations = useChoices<Location>('/locations');
  /** Names direction and location, by which the two movements of a transfer differ. */
  const titleOf = ({ product_id, location_id, movement_type, quantity }: MovementValues) => {
    const product = products.data?.find(each => String(each.product_id) === product_id);
    const location = locations.data?.find(each => String(each.location_id) === location_id);
    const side = t(`stockMovements.directions.${movement_type === 'IN' ? 'IN' : 'OUT'}`);
    return `${t('modals.stockMovement.title')}: ${side}, ${quantity} ${product?.name}, ${location?.name}`;
  };
  const saving = useOutboxMutation<MovementValues>({
    change: values => ({ method: 'POST', path: '/stockMovements', body: movementBodyOf(values) }),
    title: titleOf,
    done: t('modals.stockMovement.createSuccess'),
    doneNote: t('modals.stockMovement.createSuccessDesc'),
    failed: t('modals.stockMovement.createError'),
    onDone: onClose,
  });
  const typeChoice = selectPropsOf(form, 'reference_type', t);

  return (
    <FormDialog
      title={t('modals.stockMovement.title')}
      submit={t(saving.isPending ? 'modals.stockMovement.saving' : 'modals.stockMovement.createButton')}
      record={combineQueries(products, locations)}
      saving={saving}
      onSubmit={form.handleSubmit(values => saving.mutate(values))}
      onClose={onClose}
    >
      <SelectField
        {...typeChoice}
        label={`${t('modals.stockMovement.type')} *`}
        note={type === 'TRANSFER' ? t('modals.stockMovement.transferNote') : undefined}
        disabled={prefillData.reference_type !== undefined}
        onChange={event => {
          typeChoice.onChange(event);
          if (isIncomingOnly(event.target.value))
            form.setValue('movement_type', 'IN', { shouldValidate: true });
        }}
      >
        <option value="">{t('fallback.selectType')}</option>
        <Options of={MANUAL_TYPES.map(each => [each, t(`stockMovements.references.${each}`)])} />
      </SelectField>
      <SelectField
        {...selectPropsOf(form, 'movement_type', t)}
        label={`${t('modals.stockMovement.movementType')} *`}
        note={isIncomingOnly(type) ? t('fallback.autoInForType') : undefined}
        disabled={isIncomingOnly(type) || prefillData.movement_type !== undefined}
      >
        <option value="">{t('fallback.selectMovementType')}</option>
        <option value="IN">{t('fallback.in')}</option>
        <option value="OUT">{t('fallback.out')}</option>
      </SelectField>
      <ProductLocationFields form={form} isFixed={prefillData.product_id !== undefined} />
      <MovementQuantityField form={form} />
      {direction === 'IN' && <LotFields form={form} />}
      <TextArea
        label={`${t('modals.stockMovement.notes')}${isOut ? ' *' : ''}`}
        placeholder={t(
          isOut ? 'modals.stockMovement.reasonPlaceholder' : 'modals.stockMovement.notesPlaceholder',
        )}
        note={isOut ? t('modals.stockMovement.reasonNote') : undefined}
        {...fieldsOf(form)('description', {
          validate: text => !isOut || text.trim() !== '' || t('modals.stockMovement.reasonRequired'),
        })}
        // The message of a refused exit does not apply to an entry.
        {...(!isOut && { error: undefined })}
      />
    </FormDialog>
  );
}
