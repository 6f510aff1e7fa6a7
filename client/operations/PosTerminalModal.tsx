import { Plus } from 'lucide-react';
import { useState } from 'react';
import { useFieldArray } from 'react-hook-form';
import type { Location } from '../catalog/catalogTypes.ts';
import { LocationModal } from '../catalog/LocationModal.tsx';
import { useChoices } from '../shell/records/choices.ts';
import { combineQueries } from '../shell/records/lists.ts';
import { useRecordForm } from '../shell/records/useRecordForm.ts';
import { requireText } from '../shell/records/validationRules.ts';
import { useRights } from '../shell/session/rights.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button } from '../shell/ui/Button.tsx';
import { Options, SelectField, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import { FormHead } from '../shell/ui/FormHead.tsx';
import { fieldTexts } from '../shell/ui/fieldTexts.ts';
import { RegisterFields } from './RegisterFields.tsx';
import { newRegister, newTerminal, toFormValues } from './terminalForm.ts';
import type { PaymentMethod, Terminal } from './terminalTypes.ts';

interface PosTerminalModalProps {
  id?: number | undefined;
  /** True if codes and statuses are shown. The screen keeps this while the dialog is closed. */
  isAdvanced: boolean;
  onAdvanced: (isAdvanced: boolean) => void;
  onClose: () => void;
}

/** Form of a terminal, with its registers and their payment methods. */
export function PosTerminalModal({ id, isAdvanced, onAdvanced, onClose }: PosTerminalModalProps) {
  const { t } = useTexts();
  const mayAddLocation = useRights('locations').create;
  const [isAddingLocation, setAddingLocation] = useState(false);
  const locations = useChoices<Location>('/locations');
  const methods = useChoices<PaymentMethod>('/payment-methods');

  const register = newRegister(t('terminalForm.newRegister'));
  const { form, field, dialog, stored } = useRecordForm({
    kind: {
      title: t(id ? 'terminalForm.titleEdit' : 'terminalForm.titleAdd'),
      submit: t('common.save'),
      saving: t('terminalForm.saving'),
      done: t('common.success'),
      doneNote: t(id ? 'posTerminals.updateSuccessDesc' : 'posTerminals.createSuccessDesc'),
      failed: t(id ? 'posTerminals.updateError' : 'posTerminals.createError'),
    },
    path: '/pos-cash/terminals',
    id,
    empty: newTerminal(register),
    valuesOf: (terminal: Terminal) => toFormValues(terminal, register),
    onClose,
  });
  const registers = useFieldArray({ control: form.control, name: 'registers' });

  const chooseLocation = (location_id: string, name: string | undefined) => {
    form.setValue('location_id', location_id, { shouldValidate: true });
    if (!location_id || !name || form.getValues('terminal_name').trim()) return;
    form.setValue('terminal_name', `POS ${name}`, { shouldValidate: true });
  };
  const chooseNewLocation = async ({ location_id, name }: Location) => {
    await locations.refetch();
    chooseLocation(String(location_id), name);
  };

  return (
    <FormDialog
      {...dialog}
      description={t('terminalForm.description')}
      note={t('terminalForm.note')}
      record={combineQueries(locations, methods, dialog.record)}
    >
      <FormHead title={t('terminalForm.place')} note={t('terminalForm.placeNote')}>
        {mayAddLocation && (
          <Button icon={Plus} onClick={() => setAddingLocation(true)}>
            {t('terminalForm.addLocation')}
          </Button>
        )}
      </FormHead>
      <SelectField
        label={t('posTerminals.location')}
        {...field('location_id', {
          // `required` would check the DOM, in which a location created a moment ago is still missing.
          validate: requireText(t('terminalForm.locationRequired')),
          onChange: ({ target }) => chooseLocation(target.value, target.selectedOptions[0]?.text),
        })}
        value={form.watch('location_id')}
      >
        <option value="">{t('posTerminals.selectLocation')}</option>
        <Options of={locations.data?.map(({ location_id, name }) => [location_id, name])} />
      </SelectField>
      {isAdvanced && (
        <SelectField label={t('posTerminals.status')} {...form.register('status')}>
          <option value="ACTIVE">{t('posTerminals.active')}</option>
          <option value="INACTIVE">{t('posTerminals.inactive')}</option>
        </SelectField>
      )}
      <TextField
        isWhole={isAdvanced}
        {...fieldTexts(t, 'posTerminals.terminalName')}
        {...field('terminal_name', { validate: requireText(t('terminalForm.nameRequired')) })}
      />
      <FormHead title={t('terminalForm.registers')} note={t('terminalForm.registersNote')}>
        <Button icon={Plus} onClick={() => registers.append(register)}>
          {t('terminalForm.addRegister')}
        </Button>
      </FormHead>
      {registers.fields.map((field, index) => (
        <RegisterFields
          key={field.key ?? field.id}
          form={form}
          index={index}
          methods={methods.data ?? []}
          stored={stored?.registers.find(({ register_id }) => register_id === field.register_id)}
          isAdvanced={isAdvanced}
          onRemove={registers.fields.length > 1 ? () => registers.remove(index) : undefined}
        />
      ))}
      <Button
        kind="quiet"
        className="whole"
        aria-expanded={isAdvanced}
        onClick={() => onAdvanced(!isAdvanced)}
      >
        {t('terminalForm.advanced')}
      </Button>
      {isAddingLocation && (
        <LocationModal onSaved={chooseNewLocation} onClose={() => setAddingLocation(false)} />
      )}
    </FormDialog>
  );
}
