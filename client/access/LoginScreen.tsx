import { Wifi } from 'lucide-react';
import { useState } from 'react';
import { Link, Navigate, useLocation } from 'react-router';
import { isWebDeployment, needsServerReadinessCheck } from '../shell/start/device.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Notice } from '../shell/ui/Signs.tsx';
import { CompanyPicker } from './CompanyPicker.tsx';
import { Door } from './Door.tsx';
import { type LoginCompany, useLoginCompanies } from './loginCompanies.ts';
import { SignInForm } from './SignInForm.tsx';

export default function LoginScreen() {
  const { t } = useTexts();
  // Whoever has just registered a company signs in to that one.
  const [chosen, choose] = useState<LoginCompany | undefined>(useLocation().state?.company);
  const list = useLoginCompanies();
  const { companies, isConfirmed, hasMore } = list;
  const active = companies.filter(company => company.is_active);
  // Where there is but one company, nobody has to choose.
  const only = active.length === 1 && companies.length === 1 ? active[0] : undefined;
  const listed = companies.find(({ company_id }) => company_id === chosen?.company_id);
  // Only a whole list tells that a company is gone.
  const company = listed ?? (isConfirmed && !hasMore ? undefined : chosen);
  // From then on it stays: other companies may appear while somebody types.
  if (only && !chosen) choose(only);

  if (!needsServerReadinessCheck()) return <Navigate to="/" replace />;
  const status = !isConfirmed && <CompaniesStatus {...list} />;
  return (
    <Door>
      {company ? (
        <SignInForm company={company} status={status} onChange={only ? undefined : () => choose(undefined)} />
      ) : (
        <CompanyPicker list={list} status={status} onChoose={choose} />
      )}
      {/* Also where the server of the network is gone: only there the device finds back to its own. */}
      {!isWebDeployment() && (
        <Link className="button quiet" to="/work-network">
          <Wifi aria-hidden />
          {t('auth.public.workNetwork')}
        </Link>
      )}
    </Door>
  );
}

function CompaniesStatus({ isRemembered, hasFailed }: ReturnType<typeof useLoginCompanies>) {
  const { t } = useTexts();
  if (isRemembered) return <Notice tone="brand">{t('auth.login.cachedCompaniesStatus')}</Notice>;
  if (hasFailed) return <Notice tone="warn">{t('auth.login.companyServerRetrying')}</Notice>;
  return <Notice tone="brand">{t('auth.login.waitingCompaniesStatus')}</Notice>;
}
