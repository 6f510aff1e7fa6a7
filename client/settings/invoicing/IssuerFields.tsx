import { useTexts } from '../../shell/texts/useTexts.ts';
import { taxResponsibilities } from './configuration.ts';
import { MunicipalityFields } from './MunicipalityFields.tsx';
import { SettingChoice, SettingText } from './SettingFields.tsx';

/** Issuer data for the tax authority. */
export function IssuerFields({ hasType }: { hasType?: boolean }) {
  const { t } = useTexts();
  const postalCode = <SettingText name="postal_code" inputMode="numeric" />;
  return (
    <>
      <SettingText name="identification_number" inputMode="numeric" />
      <SettingText name="dv" inputMode="numeric" />
      <SettingText name="email" type="email" />
      <SettingText name="phone" type="tel" />
      {hasType && (
        <SettingChoice
          name="organization_type"
          usual="1"
          options={[
            ['1', t('invoicing.organizationTypes.legal')],
            ['2', t('invoicing.organizationTypes.natural')],
          ]}
        />
      )}
      <SettingChoice
        name="tax_regime"
        usual="R-99-PN"
        options={taxResponsibilities.map(code => [code, t(`invoicing.taxResponsibilities.${code}`)])}
      />
      {/* The address takes a whole row. With six fields before it, neither two nor three columns leave a gap. */}
      {!hasType && postalCode}
      <SettingText name="address" isWhole />
      {hasType && postalCode}
      <MunicipalityFields />
    </>
  );
}
