import { Check } from 'lucide-react';
import { useChange } from '../../shell/records/changes.ts';
import { fieldsOf, rulesOf } from '../../shell/records/rules.ts';
import { useStoredForm } from '../../shell/records/storedForm.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { asked } from '../../shell/ui/asked.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Switch } from '../../shell/ui/Choices.tsx';
import { NumberField, Options, SelectField, TextField } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import { ScaleSettings } from './ScaleSettings.tsx';
import { NEW_SCALE, SCALE_TYPES, type Scale, scaleOf, valuesOf } from './scaleForm.ts';
import { SCALES, useScaleTest, useWeightUnits } from './scales.ts';

interface ScaleModalProps {
  /** None for a new one. */
  scale: Scale | undefined;
  onClose: () => void;
}

export function ScaleModal({ scale, onClose }: ScaleModalProps) {
  const { t } = useTexts();
  const units = useWeightUnits();
  const newScale = {
    ...NEW_SCALE,
    name: t('scales.newName'),
    unit_id: String(units.data?.[0]?.unit_id ?? ''),
  };
  const form = useStoredForm(NEW_SCALE, scale ? valuesOf(scale) : newScale);
  const saving = useChange({
    change: (body: ReturnType<typeof scaleOf>) =>
      scale
        ? { method: 'PUT', path: `${SCALES}/${scale.connection_id}`, body }
        : { method: 'POST', path: SCALES, body },
    title: ({ name }) => `${t(scale ? 'scales.edit' : 'scales.add')}: ${name}`,
    done: t('scales.saved'),
    doneNote: t('scales.savedNote'),
    failed: t('scales.notSaved'),
    onDone: onClose,
  });
  const type = form.watch('device_type');

  return (
    <FormDialog
      title={t(scale ? 'scales.edit' : 'scales.add')}
      note={t('scales.formNote')}
      submit={t(saving.isPending ? 'organizationSettings.saving' : 'common.save')}
      record={units}
      saving={saving}
      onSubmit={form.handleSubmit(values => saving.mutate(scaleOf(values)))}
      onClose={onClose}
    >
      <TextField
        {...asked(t, 'scales.name')}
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
      <NumberField label={t('scales.timeout')} {...form.register('config.timeout_ms')} />
      <ScaleSettings type={type} register={form.register} />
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
      {scale && <ScaleTest id={scale.connection_id} />}
    </FormDialog>
  );
}

/** Tries the scale as it is stored. */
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
