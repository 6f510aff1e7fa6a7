import { useQuery } from '@tanstack/react-query';
import { Plus, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { type UseFormReturn, useFieldArray, useForm } from 'react-hook-form';
import { LocationModal } from '../catalog/LocationModal.tsx';
import { request } from '../shell/api.ts';
import { useChange, useRecord } from '../shell/lists.ts';
import type { Location, PaymentMethod, Register, Terminal } from '../shell/records.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button, IconButton } from '../shell/ui/Button.tsx';
import { Check } from '../shell/ui/Choices.tsx';
import { SelectField, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import { Notice } from '../shell/ui/Signs.tsx';
import { PaymentMethodModal } from './PaymentMethodModal.tsx';

const PATH = '/pos-terminals';
const NEW_REGISTER: Register = { name: 'Caja principal', code: '', status: 'ACTIVE', payment_method_ids: [] };

interface Values {
  location_id: string;
  terminal_name: string;
  status: Terminal['status'];
  registers: Register[];
}

const NEW: Values = { location_id: '', terminal_name: '', status: 'ACTIVE', registers: [NEW_REGISTER] };

const valuesOf = ({ location_id, terminal_name, status, registers }: Terminal): Values => ({
  location_id: String(location_id),
  terminal_name,
  status,
  registers: registers.map(({ register_id, name, code, status, payment_method_ids }) => ({
    ...(register_id && { register_id }),
    ...{ name, code, status, payment_method_ids },
  })),
});

/** A terminal with its registers, each of which takes some payment methods. */
export function PosTerminalModal({ id, onClose }: { id?: number | undefined; onClose: () => void }) {
  const { t } = useTexts();
  const [isAdvanced, setAdvanced] = useState(false);
  const [isAddingLocation, setAddingLocation] = useState(false);
  const record = useRecord<Terminal>(PATH, id);
  const form = useForm({ defaultValues: NEW, ...(record.data && { values: valuesOf(record.data) }) });
  const registers = useFieldArray({ control: form.control, name: 'registers' });
  const { errors } = form.formState;
  const { data: locations = [], refetch } = useQuery({
    queryKey: ['/locations', 'dropdown'],
    queryFn: async () => (await request<Location[]>('/locations/dropdown/all')).data,
  });

  const saving = useChange<Values>({
    change: ({ location_id, registers, ...values }) => {
      const body = { ...values, location_id: Number(location_id) };
      if (!id) return request('/pos-cash/terminals', { method: 'POST', body: { ...body, registers } });
      // Registers that nobody touched keep their keys.
      const areChanged =
        JSON.stringify(registers) !== JSON.stringify(form.formState.defaultValues?.registers);
      return request(`${PATH}/${id}`, { method: 'PUT', body: { ...body, ...(areChanged && { registers }) } });
    },
    refreshes: [PATH],
    done: t(id ? 'posTerminals.updateSuccess' : 'posTerminals.createSuccess'),
    onDone: onClose,
  });

  const choosePlace = (location_id: string, name: string | undefined) => {
    form.setValue('location_id', location_id, { shouldValidate: true });
    if (name && !form.getValues('terminal_name').trim()) form.setValue('terminal_name', `POS ${name}`);
  };
  const addPlace = async ({ location_id, name }: Location) => {
    await refetch();
    choosePlace(String(location_id), name);
  };

  return (
    <FormDialog
      title={t(id ? 'posTerminals.editTerminal' : 'posTerminals.addTerminal')}
      note={t('posTerminals.dialogNote')}
      submit={t('common.save')}
      record={id ? record : undefined}
      isBusy={saving.isPending}
      onSubmit={form.handleSubmit(values => saving.mutate(values))}
      onClose={onClose}
    >
      <SelectField
        label={t('posTerminals.location')}
        error={errors.location_id?.message}
        {...form.register('location_id', {
          required: t('posTerminals.locationRequired'),
          onChange: ({ target }) => choosePlace(target.value, target.selectedOptions[0]?.text),
        })}
        value={form.watch('location_id')}
      >
        <option value="">{t('posTerminals.selectLocation')}</option>
        {locations.map(({ location_id, name }) => (
          <option key={location_id} value={location_id}>
            {name}
          </option>
        ))}
      </SelectField>
      <TextField
        label={t('posTerminals.terminalName')}
        placeholder={t('posTerminals.terminalNamePlaceholder')}
        error={errors.terminal_name?.message}
        {...form.register('terminal_name', {
          validate: name => name.trim() !== '' || t('posTerminals.nameRequired'),
        })}
      />
      <Button icon={Plus} className="whole" onClick={() => setAddingLocation(true)}>
        {t('posTerminals.addLocation')}
      </Button>
      {isAdvanced && (
        <SelectField label={t('posTerminals.status')} {...form.register('status')}>
          <option value="ACTIVE">{t('posTerminals.active')}</option>
          <option value="INACTIVE">{t('posTerminals.inactive')}</option>
        </SelectField>
      )}
      {registers.fields.map((field, index) => (
        <RegisterFields
          key={field.id}
          form={form}
          index={index}
          isAdvanced={isAdvanced}
          onRemove={registers.fields.length > 1 ? () => registers.remove(index) : undefined}
        />
      ))}
      <Button icon={Plus} onClick={() => registers.append(NEW_REGISTER)}>
        {t('posTerminals.addRegister')}
      </Button>
      <Button kind="quiet" aria-expanded={isAdvanced} onClick={() => setAdvanced(!isAdvanced)}>
        {t('posTerminals.advanced')}
      </Button>
      {isAddingLocation && <LocationModal onSaved={addPlace} onClose={() => setAddingLocation(false)} />}
    </FormDialog>
  );
}

interface RegisterFieldsProps {
  form: UseFormReturn<Values>;
  index: number;
  isAdvanced: boolean;
  onRemove: (() => void) | undefined;
}

function RegisterFields({ form, index, isAdvanced, onRemove }: RegisterFieldsProps) {
  const { t } = useTexts();
  const [isAddingMethod, setAddingMethod] = useState(false);
  const { data: methods = [] } = useQuery({
    queryKey: ['/payment-methods', 'dropdown'],
    queryFn: async () => (await request<PaymentMethod[]>('/payment-methods/dropdown')).data,
  });
  const field = `registers.${index}.payment_method_ids` as const;
  const chosen = form.watch(field);
  const elsewhere = form
    .watch('registers')
    .flatMap((register, position) => (position === index ? [] : register.payment_method_ids));
  const errors = form.formState.errors.registers?.[index];

  const change = (ids: number[]) =>
    form.setValue(field, ids, { shouldValidate: form.formState.isSubmitted, shouldDirty: true });
  const toggle = (id: number) =>
    change(chosen.includes(id) ? chosen.filter(each => each !== id) : [...chosen, id]);
  form.register(field, { validate: ids => ids.length > 0 || t('posTerminals.methodRequired') });
  // A method that was switched off meanwhile can still be taken away.
  const forgotten = chosen.filter(id => !methods.some(method => method.payment_method_id === id));

  return (
    <section className="register">
      <header>
        <h3>{t('posTerminals.register', { number: index + 1 })}</h3>
        {onRemove && <IconButton icon={Trash2} label={t('posTerminals.removeRegister')} onClick={onRemove} />}
      </header>
      <TextField
        label={t('posTerminals.registerName')}
        error={errors?.name?.message}
        {...form.register(`registers.${index}.name`, {
          validate: name => name.trim() !== '' || t('posTerminals.registerNameRequired'),
        })}
      />
      {isAdvanced && (
        <>
          <TextField
            label={t('posTerminals.registerCode')}
            placeholder="CAJA-01"
            {...form.register(`registers.${index}.code`)}
          />
          <SelectField label={t('posTerminals.status')} {...form.register(`registers.${index}.status`)}>
            <option value="ACTIVE">{t('posTerminals.active')}</option>
            <option value="INACTIVE">{t('posTerminals.inactive')}</option>
          </SelectField>
        </>
      )}
      <fieldset>
        <legend className="note">{t('posTerminals.methods')}</legend>
        {methods.map(({ payment_method_id, name }) => {
          const isTaken = elsewhere.includes(payment_method_id) && !chosen.includes(payment_method_id);
          return (
            <Check
              key={payment_method_id}
              label={isTaken ? `${name} · ${t('posTerminals.methodTaken')}` : name}
              disabled={isTaken}
              checked={chosen.includes(payment_method_id)}
              onChange={() => toggle(payment_method_id)}
            />
          );
        })}
        {forgotten.map(id => (
          <Check key={id} label={t('posTerminals.methodOff', { id })} checked onChange={() => toggle(id)} />
        ))}
      </fieldset>
      {errors?.payment_method_ids && <Notice tone="bad">{errors.payment_method_ids.message}</Notice>}
      <Button icon={Plus} onClick={() => setAddingMethod(true)}>
        {t('posTerminals.addMethod')}
      </Button>
      {isAddingMethod && (
        <PaymentMethodModal
          onSaved={({ payment_method_id }) => change([...chosen, payment_method_id])}
          onClose={() => setAddingMethod(false)}
        />
      )}
    </section>
  );
}
