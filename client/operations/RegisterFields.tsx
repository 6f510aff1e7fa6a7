/*
 * Renders the part of the terminal form that belongs to one register. Its inputs are bound by
 * index to the form object shared with the other registers, so the section holds no values of its
 * own. The name is checked against the whole array of registers, and the payment methods are left
 * to a nested component that gets the same form and index.
 */
import { Trash2 } from 'lucide-react';
import type { UseFormReturn } from 'react-hook-form';
import { fieldsOf } from '../shell/records/validationRules.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { IconButton } from '../shell/ui/Button.tsx';
import { SelectField, TextField } from '../shell/ui/Field.tsx';
import { FormHead } from '../shell/ui/FormHead.tsx';
import { fieldTexts } from '../shell/ui/fieldTexts.ts';
import { RegisterPaymentMethods } from './RegisterPaymentMethods.tsx';
import { isDuplicateRegister, type TerminalFormValues } from './terminalForm.ts';
import type { PaymentMethod, Register } from './terminalTypes.ts';

export interface RegisterFieldsProps {
  form: UseFormReturn<TerminalFormValues>;
  /**
   * Position in the form's `registers` array. It is part of each field name here, and the heading
   * shows it plus one, so index 0 is titled as number 1.
   */
  index: number;
  /** Payment methods that can be selected. */
  methods: readonly PaymentMethod[];
  /** Stored version of the register. */
  stored: Register | undefined;
  /**
   * When false, the inputs for code and status are not rendered.
   */
  isAdvanced: boolean;
  /** Undefined for the only register. */
  onRemove: (() => void) | undefined;
}

/** Form fields of a register: a cash drawer of a terminal, with its payment methods. */
export function RegisterFields({ isAdvanced, onRemove, ...choice }: RegisterFieldsProps) {
  const { form, index } = choice;
  const { t } = useTexts();
  return (
    <section className="form tray whole">
      <FormHead
        title={t('terminalForm.register', { number: index + 1 })}
        note={t('terminalForm.registerNote')}
      >
        <IconButton
          icon={Trash2}
          label={t('terminalForm.removeRegister')}
          disabled={!onRemove}
          onClick={onRemove}
        />
      </FormHead>
      <TextField
        isWhole
        {...fieldTexts(t, 'terminalForm.registerName')}
        {...fieldsOf(form)(`registers.${index}.name`, {
          validate: (name, { registers }) => {
            // Spaces alone count as no name. Checking this first gives two blank registers the
            // message about a missing name, not the one about a duplicate.
            if (name.trim() === '') return t('terminalForm.registerNameRequired');
            // The form library takes `true` as valid and a string as the error, so a unique name
            // yields `true` and a duplicate yields the text.
            return !isDuplicateRegister(registers, index) || t('terminalForm.registerNameTwice');
          },
        })}
      />
      {isAdvanced && (
        <>
          <TextField
            {...fieldTexts(t, 'terminalForm.registerCode')}
            {...form.register(`registers.${index}.code`)}
          />
          <SelectField label={t('posTerminals.status')} {...form.register(`registers.${index}.status`)}>
            <option value="ACTIVE">{t('terminalForm.registerActive')}</option>
            <option value="INACTIVE">{t('terminalForm.registerInactive')}</option>
          </SelectField>
        </>
      )}
      <RegisterPaymentMethods {...choice} />
    </section>
  );
}
