import { Check } from 'lucide-react';
import { useOutboxMutation } from '../../shell/outbox/useOutboxMutation.ts';
import { combineQueries } from '../../shell/records/lists.ts';
import { useStoredForm } from '../../shell/records/useStoredForm.ts';
import { fieldsOf, rulesOf } from '../../shell/records/validationRules.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Switch } from '../../shell/ui/Choices.tsx';
import { Options, SelectField, TextField } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { fieldTexts } from '../../shell/ui/fieldTexts.ts';
import { NumberField } from '../../shell/ui/NumberField.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import { numberFieldsOf, ScaleSettings } from './ScaleSettings.tsx';
import {
  NEW_SCALE,
  SCALE_FIELD_GROUPS,
  SCALE_TYPES,
  type Scale,
  type ScaleValues,
  scaleOf,
  valuesOf,
} from './scaleForm.ts';
import { SCALES, useScales, useScaleTest, useWeightUnits } from './scales.ts';

interface ScaleModalProps {
  /** Undefined for a new scale. */
  id: number | undefined;
  onClose: () => void;
}

export function ScaleModal({ id, onClose }: ScaleModalProps) {
  const { t } = useTexts();
  const units = useWeightUnits();
  const newScale = {
    ...NEW_SCALE,
    name: t('scales.newName'),
    unit_id: String(units.data?.[0]?.unit_id ?? ''),
  };
  const scale = useScales({ select: all => all.find(({ connection_id }) => connection_id === id) });
  const { form, submit, withPreparation } = useStoredForm<Scale | object | undefined, ScaleValues>({
    stored: id ? scale : units,
    valuesOf: stored => (stored && 'connection_id' in stored ? valuesOf(stored) : newScale),
    empty: NEW_SCALE,
    bodyOf: scaleOf,
    groups: SCALE_FIELD_GROUPS,
    isNew: !id,
  });
  const saving = useOutboxMutation({
    change: (body: Partial<ScaleValues>) =>
      id ? { method: 'PUT', path: `${SCALES}/${id}`, body } : { method: 'POST', path: SCALES, body },
    title: ({ name = scale.data?.name }) => `${t(id ? 'scales.edit' : 'scales.add')}: ${name}`,
    done: t('scales.saved'),
    doneNote: t('scales.savedNote'),
    failed: t('scales.notSaved'),
    onDone: onClose,
  });
  const type = form.watch('device_type');

  return (
    <FormDialog
      title={t(id ? 'scales.edit' : 'scales.add')}
      note={t('scales.formNote')}
      submit={t(saving.isPending ? 'organizationSettings.saving' : 'common.save')}
      record={combineQueries(units, id ? scale : undefined)}
      saving={withPreparation(saving)}
      onSubmit={submit(saving.mutate)}
      onClose={onClose}
    >
      <TextField
        {...fieldTexts(t, 'scales.name')}
        maxLength={120}
        {...fieldsOf(form)('name', rulesOf(t).required)}
      />
      <SelectField label={t('scales.type')} {...form.register('device_type')}>
        <Options
          of={SCALE_TYPES.map(each => [
            each,
            each === 'mock' ? t('scales.mockForTests') : t(`scales.types.${each}`),
          ])}
        />
      </SelectField>
      <SelectField label={t('scales.receivedUnit')} {...form.register('unit_id')}>
        <option value="">{t('scales.noUnit')}</option>
        <Options of={units.data?.map(({ unit_id, name, symbol }) => [unit_id, `${name} (${symbol})`])} />
      </SelectField>
      <NumberField label={t('scales.timeout')} {...numberFieldsOf(form, t)('timeout_ms')} />
      <ScaleSettings type={type} form={form} />
      <SelectField label={t('scales.parser')} {...form.register('parser_mode')}>
        <option value="number">{t('scales.firstNumber')}</option>
        <option value="regex">{t('scales.ownPattern')}</option>
      </SelectField>
      <TextField
        label={t('scales.pattern')}
        placeholder="Peso:\s*([0-9.]+)"
        maxLength={240}
        disabled={form.watch('parser_mode') !== 'regex'}
        {...form.register('parser_regex')}
      />
      <p className="note whole">{t(`scales.explanations.${type}`)}</p>
      <Switch label={t('scales.active')} {...form.register('is_active')} />
      <Switch label={t('scales.main')} {...form.register('is_default')} />
      {id && <ScaleTest id={id} />}
    </FormDialog>
  );
}

/** Tests the scale with its stored settings. */
function ScaleTest({ id }: { id: number }) {
  const { t } = useTexts();
  const test = useScaleTest();
  return (
    <div className="whole card-body stack">
      <Button icon={Check} isBusy={test.isBusy} onClick={() => test.run(id)}>
        {t('scales.tryIt')}
      </Button>
      {test.result && (
        <Notice tone={test.hasFailed ? 'bad' : 'good'}>
          {t('scales.result')}
          <strong>{test.result}</strong>
        </Notice>
      )}
    </div>
  );
}
