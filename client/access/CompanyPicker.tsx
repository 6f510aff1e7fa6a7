/*
 * Leads a user to a company before the sign-in. Depending on the list it offers the first steps on
 * a server without companies, the companies themselves, or a placeholder while nothing is known
 * yet. Long lists get a search field, whose results then replace the companies loaded at first.
 */
import type { ReactNode } from 'react';
import { useSearchField } from '../shell/records/lists.ts';
import { isWebDeployment, resetToFrontOnlyMode } from '../shell/start/device.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button } from '../shell/ui/Button.tsx';
import { TextField } from '../shell/ui/Field.tsx';
import { Skeleton } from '../shell/ui/Signs.tsx';
import { CompanyList } from './CompanyList.tsx';
import { type LoginCompany, useCompanySearch, type useLoginCompanies } from './loginCompanies.ts';

interface CompanyPickerProps {
  list: ReturnType<typeof useLoginCompanies>;
  status: ReactNode;
  onChoose: (company: LoginCompany) => void;
}

export function CompanyPicker({ list, status, onChoose }: CompanyPickerProps) {
  const { t } = useTexts();
  const { companies, isConfirmed } = list;
  // An empty list counts only once it is confirmed. Otherwise the first steps would appear while
  // companies may still arrive. Companies that are already present are shown even before they are
  // confirmed.
  const isEmpty = isConfirmed && companies.length === 0;
  // Only an installed app can join a network: a web client always uses its host's server.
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
      {companies.length > 0 && <Companies list={list} onChoose={onChoose} />}
      {companies.length === 0 && !isConfirmed && <Loading />}
    </section>
  );
}

/** Shown while the server has no company: creates the first one, or joins the network of another device. */
function FirstStep() {
  const { t } = useTexts();
  const joinNetwork = () => {
    // Must come before the navigation, which loads the page anew and so starts from the mode set
    // here.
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

function Companies({ list, onChoose }: Pick<CompanyPickerProps, 'list' | 'onChoose'>) {
  const { t } = useTexts();
  const search = useSearchField();
  // Called even without a search text, because hooks must run in the same order on each render;
  // the next line then ignores its result.
  const found = useCompanySearch(search.text);
  // An empty search returns to the loaded list at once. With a text, `found.data` is undefined
  // until there is a result, and the placeholder appears instead of a list that does not match the
  // text.
  const companies = search.text ? found.data : list.companies;
  return (
    <>
      {list.hasMore && (
        <TextField
          label={t('auth.login.searchCompany')}
          value={search.typed}
          onChange={event => search.type(event.target.value)}
        />
      )}
      {companies ? (
        <CompanyList companies={companies} search={search.text} hasMore={list.hasMore} onChoose={onChoose} />
      ) : (
        <Loading />
      )}
    </>
  );
}

function Loading() {
  const { t } = useTexts();
  return (
    <div aria-busy="true">
      <span className="unseen">{t('auth.login.loadingCompanies')}</span>
      <Skeleton width="70%" />
    </div>
  );
}
