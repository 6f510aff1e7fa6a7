import { useMemo } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { departmentOptions, municipalityOptions } from './divipola.ts';
import { SettingChoice, SettingText } from './SettingFields.tsx';
import { useInvoicingContext } from './useInvoicingSetup.ts';

/** Department and municipality of the company. If their catalogue is not available, the codes can be typed. */
export function MunicipalityFields() {
  const { t } = useTexts();
  const { catalog, settings, change } = useInvoicingContext();
  const { department_code, municipality_code, country_code } = settings;
  const departments = useMemo(() => departmentOptions(catalog), [catalog]);
  const municipalities = useMemo(
    () => municipalityOptions(catalog, department_code ?? ''),
    [catalog, department_code],
  );
  const move = (department: string, municipality: string) =>
    change({
      department_code: department,
      municipality_code: municipality,
      country_code: country_code || 'CO',
    });
  const selectDepartment = (code: string) =>
    move(code, municipality_code?.startsWith(code) ? municipality_code : '');
  const selectMunicipality = (code: string) => {
    const entry = catalog.find(each => each.municipality_code === code);
    move(entry?.department_code ?? department_code ?? '', code);
  };
  const country = (
    <SettingChoice name="country_code" usual="CO" options={[['CO', t('invoicing.places.colombia')]]} />
  );
  if (catalog.length === 0) {
    return (
      <>
        <SettingText name="department_code" placeholder={t('invoicing.places.typeDepartment')} />
        <SettingText name="municipality_code" placeholder={t('invoicing.places.typeMunicipality')} />
        {country}
      </>
    );
  }
  return (
    <>
      <SettingChoice
        name="department_code"
        options={[['', t('invoicing.places.chooseDepartment')], ...departments.map(withCode)]}
        onChange={event => selectDepartment(event.target.value)}
      />
      <SettingChoice
        name="municipality_code"
        options={[['', t('invoicing.places.chooseMunicipality')], ...municipalities.map(withCode)]}
        onChange={event => selectMunicipality(event.target.value)}
      />
      {country}
    </>
  );
}

const withCode = ([code, name]: [string, string]) => [code, `${code} - ${name}`] as const;
