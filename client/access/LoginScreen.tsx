import { Wifi } from 'lucide-react';
import { useState } from 'react';
import { Link, Navigate, useLocation } from 'react-router';
import { isWebDeployment, needsServerReadinessCheck } from '../shell/start/device.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Notice } from '../shell/ui/Signs.tsx';
import { CompanyPicker } from './CompanyPicker.tsx';
import { type LoginCompany, useLoginCompanies } from './loginCompanies.ts';
import { PublicLayout } from './PublicLayout.tsx';
import { SignInForm } from './SignInForm.tsx';

export default function LoginScreen() {
  const { t } = useTexts();
  // After a registration, the new company is preselected, with the e-mail that was stored: it may contain a typing error.
  // Other screens, from which an expired session leads here, have a state of their own.
  const registered: { company?: LoginCompany; email?: string } = useLocation().state ?? {};
  const [chosen, choose] = useState(registered.company);
  const list = useLoginCompanies();
  const { companies, isConfirmed, hasMore } = list;
  const active = companies.filter(company => company.is_active);
  // A single company needs no selection.
  const singleCompany = active.length === 1 && companies.length === 1 ? active[0] : undefined;
  const listedCompany = companies.find(({ company_id }) => company_id === chosen?.company_id);
  // Only a complete list shows that the chosen company no longer exists.
  const company = listedCompany ?? (isConfirmed && !hasMore ? undefined : chosen);
  // Stores a single company as chosen, so that its sign-in form stays if the server's list has more than the cache.
  if (singleCompany && !chosen) choose(singleCompany);

  if (!needsServerReadinessCheck()) return <Navigate to="/" replace />;
  const status = !isConfirmed && <CompaniesStatus {...list} />;
  return (
    <PublicLayout>
      {company ? (
        <SignInForm
          company={company}
          initialEmail={(company.company_id === registered.company?.company_id && registered.email) || ''}
          status={status}
          onChange={singleCompany ? undefined : () => choose(undefined)}
        />
      ) : (
        <CompanyPicker list={list} status={status} onChoose={choose} />
      )}
      {/* Also shown while the joined server is unreachable: only that screen leads back to the device's own. */}
      {!isWebDeployment() && (
        <Link className="button quiet" to="/work-network">
          <Wifi aria-hidden />
          {t('auth.public.workNetwork')}
        </Link>
      )}
    </PublicLayout>
  );
}

function CompaniesStatus({ isRemembered, hasFailed }: ReturnType<typeof useLoginCompanies>) {
  const { t } = useTexts();
  if (isRemembered) return <Notice tone="brand">{t('auth.login.cachedCompaniesStatus')}</Notice>;
  if (hasFailed) return <Notice tone="warn">{t('auth.login.companyServerRetrying')}</Notice>;
  return <Notice tone="brand">{t('auth.login.waitingCompaniesStatus')}</Notice>;
}
