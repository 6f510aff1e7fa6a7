import { useTexts } from '../../shell/texts/useTexts.ts';
import { taxResponsibilities } from './configuration.ts';
import { PlaceFields } from './PlaceFields.tsx';
import { SettingChoice, SettingText } from './SettingFields.tsx';

/** Who issues the invoices, as the tax authority knows the company. */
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
      {/* The address takes a whole row. Six fields before it leave no gap in two or three columns. */}
      {!hasType && postalCode}
      <SettingText name="address" isWhole />
      {hasType && postalCode}
      <PlaceFields />
    </>
  );
}
