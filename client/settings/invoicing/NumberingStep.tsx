import { useTexts } from '../../shell/texts/useTexts.ts';
import { SettingNumber, SettingSecret, SettingText } from './SettingFields.tsx';
import { SetupSection } from './SetupSection.tsx';

/** Number range that the tax authority has approved for the company, and its validity. */
export function NumberingStep() {
  const { t } = useTexts();
  return (
    <SetupSection layout="form" title={t('invoicing.parts.numbering')}>
      <SettingSecret name="technical_key" />
      <SettingText name="numbering_prefix" />
      <SettingNumber name="last_number" />
      <SettingText name="resolution_number" />
      <SettingText name="resolution_date" type="date" />
      <SettingText name="resolution_from" type="date" />
      <SettingText name="resolution_to" type="date" />
      <SettingNumber name="numbering_from" />
      <SettingNumber name="numbering_to" />
    </SetupSection>
  );
}
