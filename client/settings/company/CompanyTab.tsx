import { useReading } from '../../shell/records/useReading.ts';
import { MayChange } from '../../shell/ui/MayChange.tsx';
import { UnreadCard } from '../../shell/ui/Signs.tsx';
import { CompanyForm } from './CompanyForm.tsx';
import type { Company } from './companyForm.ts';

export function CompanyTab() {
  const company = useReading<Company>('/companies/current');
  if (company.data) {
    return (
      <MayChange resource="settings.organizationSettings">
        <CompanyForm stored={company} company={company.data} />
      </MayChange>
    );
  }
  return (
    <section className="card">
      <UnreadCard of={company} />
    </section>
  );
}
