/*
 * Loads the current company and hands it to the form inside a permission fieldset, or shows the
 * loading or failure card until there is data.
 */
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { PermissionFieldset } from '../../shell/ui/PermissionFieldset.tsx';
import { LoadingOrFailureCard } from '../../shell/ui/Signs.tsx';
import { CompanyForm } from './CompanyForm.tsx';
import type { Company } from './companyForm.ts';

export function CompanyTab() {
  const company = useApiQuery<Company>('/companies/current');
  // Testing the data instead of the status keeps the form mounted while a later refetch runs or
  // fails.
  if (company.data) {
    return (
      <PermissionFieldset resource="settings.organizationSettings">
        <CompanyForm stored={company} company={company.data} />
      </PermissionFieldset>
    );
  }
  return (
    <section className="card">
      <LoadingOrFailureCard of={company} />
    </section>
  );
}
