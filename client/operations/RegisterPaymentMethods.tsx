/*
 * Shows the payment methods of one register as checkbox tiles and keeps the chosen ids in the
 * form. A method may belong to one register at a time: tiles taken elsewhere are disabled, and the
 * validator enforces the same rule on the values. Methods stored with the register that can no
 * longer be selected are appended, so that they stay visible and can be cleared. A method created
 * in the modal is chosen at once if it is active.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { useController } from 'react-hook-form';
import { useRights } from '../shell/session/rights.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button } from '../shell/ui/Button.tsx';
import { Checkbox } from '../shell/ui/Choices.tsx';
import { Notice } from '../shell/ui/Signs.tsx';
import { PaymentMethodModal } from './PaymentMethodModal.tsx';
import { paymentMethodTypeLabel } from './paymentMethodTypes.ts';
import type { RegisterFieldsProps } from './RegisterFields.tsx';
import { methodsOfOtherRegisters } from './terminalForm.ts';
import type { PaymentMethod } from './terminalTypes.ts';

/**
 * Just the fields that a tile reads, so that the same helpers accept both the selectable methods
 * and those stored with the register.
 */
type Method = Pick<PaymentMethod, 'payment_method_id' | 'name' | 'type'>;

/** Payment methods of a register. An inactive one can be removed, but not selected again. */
export function RegisterPaymentMethods(props: Omit<RegisterFieldsProps, 'isAdvanced' | 'onRemove'>) {
  const { form, index, methods, stored } = props;
  const { t } = useTexts();
  const mayAdd = useRights('paymentMethods').create;
  const [isAdding, setAdding] = useState(false);
  // The literal type lets the form library infer that the value is a list of ids. A plain string
  // would not be accepted as a field path.
  const field = `registers.${index}.payment_method_ids` as const;
  const { field: control, fieldState } = useController({
    control: form.control,
    name: field,
    rules: {
      validate: (ids, { registers }) => {
        if (ids.length === 0) return t('terminalForm.methodRequired');
        // One shared id is enough to fail: if another register holds 1 and 2, choosing 2 and 3
        // here is refused because of 2.
        const taken = methodsOfOtherRegisters(registers, index);
        return !ids.some(id => taken.includes(id)) || t('terminalForm.methodTwice');
      },
    },
  });
  const error = fieldState.error?.message;
  const chosen = control.value;
  /** On a phone, the field can be outside the visible area, and submitting would seem to do nothing. */
  const scrollToWhenInvalid = (place: HTMLFieldSetElement | null) =>
    control.ref({ focus: () => place?.scrollIntoView({ block: 'nearest' }) });
  // Watching all registers renders this one again when another changes, so its tiles are disabled
  // or released immediately.
  const usedByOthers = methodsOfOtherRegisters(form.watch('registers'), index);
  // Validates with each change, so that the message appears or goes away on the click and not only
  // on the next submit.
  const change = (ids: number[]) => form.setValue(field, ids, { shouldValidate: true });

  // Inactive means missing from the selectable methods; no flag of the method itself is read.
  const isInactive = (method: Method) =>
    !methods.some(({ payment_method_id }) => payment_method_id === method.payment_method_id);
  // Gives the text to show on the tile, or `false` if nothing prevents the choice. Being inactive
  // takes precedence over being used elsewhere.
  const reasonDisabled = (method: Method) => {
    if (isInactive(method)) return t('terminalForm.methodOff');
    return usedByOthers.includes(method.payment_method_id) && t('terminalForm.methodElsewhere');
  };

  return (
    <fieldset ref={scrollToWhenInvalid} className="whole">
      <legend>{t('terminalForm.methods')}</legend>
      <p className="note">{t('terminalForm.methodsNote')}</p>
      <div className="method-tiles">
        {mayAdd && (
          <Button icon={Plus} onClick={() => setAdding(true)}>
            <span>
              {t('terminalForm.addMethod')}
              <small className="note">{t('terminalForm.addMethodNote')}</small>
            </span>
          </Button>
        )}
        {[...methods, ...(stored?.payment_methods?.filter(isInactive) ?? [])].map(method => {
          const { payment_method_id: id, name, type } = method;
          // A chosen tile stays enabled even if there is a reason against it, because the user
          // must be able to clear it. Once cleared, it is disabled while the reason lasts.
          const isChosen = chosen.includes(id);
          return (
            <Checkbox
              key={id}
              label={name}
              note={reasonDisabled(method) || paymentMethodTypeLabel(t, type)}
              disabled={Boolean(reasonDisabled(method)) && !isChosen}
              checked={isChosen}
              onChange={() => change(isChosen ? chosen.filter(each => each !== id) : [...chosen, id])}
            />
          );
        })}
      </div>
      {error && <Notice tone="bad">{error}</Notice>}
      {isAdding && (
        <PaymentMethodModal
          onSaved={({ payment_method_id, is_active }) => is_active && change([...chosen, payment_method_id])}
          onClose={() => setAdding(false)}
        />
      )}
    </fieldset>
  );
}
