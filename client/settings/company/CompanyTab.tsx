import { useReading } from '../../shell/records/useReading.ts';
import { MayChange } from '../../shell/ui/MayChange.tsx';
import { UnreadCard } from '../../shell/ui/Signs.tsx';
import { CompanyForm } from './CompanyForm.tsx';
import type { Company } from './companyForm.ts';

/** The company as the server has it now. What could not be read cannot be stored over. */
export function CompanyTab() {
  const company = useReading<Company>(['/companies', 'own'], '/companies/current', { gcTime: 0 });
  if (company.data) {
    return (
      <MayChange resource="settings.organizationSettings">
        <CompanyForm company={company.data} />
      </MayChange>
    );
  }
  return (
    <section className="card">
      <UnreadCard of={company} />
    </section>
  );
}
