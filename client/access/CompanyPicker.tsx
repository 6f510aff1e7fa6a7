import { ArrowRight, Building2, Power, RotateCcw } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { isWebDeployment, pictureAddress, resetToFrontOnlyMode } from '../shell/start/device.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button, IconButton } from '../shell/ui/Button.tsx';
import { Choice } from '../shell/ui/Choices.tsx';
import { LazyDialog } from '../shell/ui/LazyDialog.tsx';
import { Skeleton } from '../shell/ui/Signs.tsx';
import type { LoginCompany, useLoginCompanies } from './loginCompanies.ts';

const loadStateDialog = () => import('./CompanyStateDialog.tsx');

interface CompanyPickerProps {
  list: ReturnType<typeof useLoginCompanies>;
  status: ReactNode;
  onChoose: (companyId: number) => void;
}

export function CompanyPicker({ list, status, onChoose }: CompanyPickerProps) {
  const { t } = useTexts();
  const { companies, isConfirmed, reload } = list;
  const isEmpty = isConfirmed && companies.length === 0;
  // Only a device of its own can join a network.
  const firstStep = isWebDeployment() ? 'auth.login.companyFirstDesc' : 'auth.login.companySetupDesc';
  return (
    <section className="card">
      <div>
        <h1 className="title">
          {t(isEmpty ? 'auth.login.companySetupTitle' : 'auth.login.companySelectTitle')}
        </h1>
        <p className="note">{t(isEmpty ? firstStep : 'auth.login.companySelectDesc')}</p>
      </div>
      {status}
      {isEmpty && <FirstStep />}
      {companies.length > 0 && <Companies companies={companies} reload={reload} onChoose={onChoose} />}
      {companies.length === 0 && !isConfirmed && (
        <div aria-busy="true">
          <span className="unseen">{t('auth.login.loadingCompanies')}</span>
          <Skeleton width="70%" />
        </div>
      )}
    </section>
  );
}

/** A server without any company waits for its first one. */
function FirstStep() {
  const { t } = useTexts();
  const joinNetwork = () => {
    resetToFrontOnlyMode();
    location.assign('/work-network');
  };
  return (
    <>
      {!isWebDeployment() && (
        <>
          <p>{t('auth.login.companySelectorSetupCta')}</p>
          <Button onClick={joinNetwork}>{t('auth.public.joinNetwork')}</Button>
        </>
      )}
      <Button kind="primary" onClick={() => location.assign('/register')}>
        {t('auth.public.createCompany')}
      </Button>
    </>
  );
}

interface CompaniesProps {
  companies: readonly LoginCompany[];
  reload: () => Promise<unknown>;
  onChoose: (companyId: number) => void;
}

function Companies({ companies, reload, onChoose }: CompaniesProps) {
  const { t } = useTexts();
  const [shown, show] = useState<'active' | 'inactive'>('active');
  const [changing, setChanging] = useState<LoginCompany>();
  const groups = {
    active: companies.filter(company => company.is_active),
    inactive: companies.filter(company => !company.is_active),
  };

  const endChange = async () => {
    await reload();
    show(changing?.is_active ? 'inactive' : 'active');
    setChanging(undefined);
  };

  return (
    <>
      <Choice
        label={t('auth.login.companySelectTitle')}
        look="tabs"
        options={(['active', 'inactive'] as const).map(value => ({
          value,
          text: t(`auth.login.${value}Companies`, { count: groups[value].length }),
        }))}
        value={shown}
        onChoose={show}
      />
      {groups[shown].length === 0 && (
        <p className="note">
          {t(shown === 'active' ? 'auth.login.noActiveCompanies' : 'auth.login.noInactiveCompanies')}
        </p>
      )}
      <ul className="companies">
        {groups[shown].map(company => (
          <CompanyRow
            key={company.company_id}
            company={company}
            onChoose={() => onChoose(company.company_id)}
            onChange={() => setChanging(company)}
          />
        ))}
      </ul>
      {changing && (
        <LazyDialog
          load={loadStateDialog}
          company={changing}
          onChanged={endChange}
          onClose={() => setChanging(undefined)}
        />
      )}
    </>
  );
}

interface CompanyRowProps {
  company: LoginCompany;
  onChoose: () => void;
  onChange: () => void;
}

function CompanyRow({ company, onChoose, onChange }: CompanyRowProps) {
  const { t } = useTexts();
  const { name, email, is_active } = company;
  return (
    <li>
      <button type="button" className="company" disabled={!is_active} onClick={onChoose}>
        <Logo company={company} />
        <span>
          <strong>{name}</strong>
          {email && <span className="note">{email}</span>}
        </span>
        {is_active && <ArrowRight aria-hidden />}
      </button>
      <IconButton
        icon={is_active ? Power : RotateCcw}
        label={t(is_active ? 'auth.login.deactivateCompany' : 'auth.login.reactivateCompany')}
        onClick={onChange}
      />
    </li>
  );
}

function Logo({ company }: { company: LoginCompany }) {
  const address = pictureAddress(company.logo_url);
  if (address) return <img className="picture" src={address} alt="" />;
  return (
    <span className="picture">
      <Building2 aria-hidden />
    </span>
  );
}
