/*
 * Splits the companies it is given by their `is_active` flag and shows one group at a time. An
 * active company can be chosen, which is passed up to the parent, while the second button of a row
 * opens a dialog that changes the company's state. After such a change the list turns to the tab
 * where the company now belongs. It loads nothing itself: the companies, the search text and
 * whether there are more come from the parent.
 */
import { ArrowRight, Building2, Power, RotateCcw } from 'lucide-react';
import { useState } from 'react';
import { pictureAddress } from '../shell/start/device.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { IconButton } from '../shell/ui/Button.tsx';
import { RadioGroup } from '../shell/ui/Choices.tsx';
import { LazyDialog } from '../shell/ui/LazyDialog.tsx';
import type { LoginCompany } from './loginCompanies.ts';

/**
 * The dynamic import loads the dialog's code when this function is called, not together with the
 * list. Standing outside the component, it remains the same function on each render.
 */
const loadStateDialog = () => import('./CompanyStateDialog.tsx');

interface CompanyListProps {
  companies: readonly LoginCompany[];
  search: string;
  /**
   * True if `companies` may be only a part of what exists; it affects the counts on the tabs.
   */
  hasMore: boolean;
  onChoose: (company: LoginCompany) => void;
}

/** The active and the inactive companies, each on a tab of its own. */
export function CompanyList({ companies, search, hasMore, onChoose }: CompanyListProps) {
  const { t } = useTexts();
  const [shown, show] = useState<'active' | 'inactive'>('active');
  // Company whose dialog is open, or undefined if none is. It keeps the object from the moment of
  // the click, so `is_active` still tells the state before the change: a company that was active
  // leads to the inactive tab.
  const [changing, setChanging] = useState<LoginCompany>();
  const groups = {
    active: companies.filter(company => company.is_active),
    inactive: companies.filter(company => !company.is_active),
  };

  // A plus sign marks a count of an incomplete list: 12 active companies with more to come give
  // "12+". During a search the plain number of hits is shown, "12".
  const countOf = (group: keyof typeof groups) => `${groups[group].length}${hasMore && !search ? '+' : ''}`;
  // Used only without a search text; an empty search result has a message of its own.
  const emptyTextKey = shown === 'active' ? 'auth.login.noActiveCompanies' : 'auth.login.noInactiveCompanies';

  return (
    <>
      <RadioGroup
        label={t('auth.login.companySelectTitle')}
        look="tabs"
        options={(['active', 'inactive'] as const).map(value => ({
          value,
          text: t(`auth.login.${value}Companies`, { count: countOf(value) }),
        }))}
        value={shown}
        onChoose={show}
      />
      {groups[shown].length === 0 && (
        <p className="note">{t(search ? 'controls.nothingFound' : emptyTextKey)}</p>
      )}
      <ul className="companies">
        {groups[shown].map(company => (
          <CompanyRow
            key={company.company_id}
            company={company}
            onChoose={() => onChoose(company)}
            onChange={() => setChanging(company)}
          />
        ))}
      </ul>
      {changing && (
        <LazyDialog
          load={loadStateDialog}
          company={changing}
          onChanged={() => show(changing.is_active ? 'inactive' : 'active')}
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

/**
 * An inactive company cannot be chosen, but its second button stays usable, since it is the way to
 * reactivate it.
 */
function CompanyRow({ company, onChoose, onChange }: CompanyRowProps) {
  const { t } = useTexts();
  const { name, email, is_active } = company;
  return (
    <li>
      <button type="button" className="company with-sign" disabled={!is_active} onClick={onChoose}>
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

/**
 * The alternative text is empty because the name stands next to the picture. Without an address,
 * an icon fills the same place.
 */
function Logo({ company }: { company: LoginCompany }) {
  const address = pictureAddress(company.logo_url);
  if (address) return <img className="picture" src={address} alt="" loading="lazy" />;
  return (
    <span className="picture">
      <Building2 aria-hidden />
    </span>
  );
}
