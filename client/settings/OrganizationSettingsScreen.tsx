import { lazy } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { usePermissions } from '../shell/session/permissions.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Tabs } from '../shell/ui/Tabs.tsx';
import { CompaniesTab } from './CompaniesTab.tsx';
import { ConnectionsTab } from './ConnectionsTab.tsx';
import { CompanyTab } from './company/CompanyTab.tsx';
import { DataSource } from './DataSource.tsx';
import { EventsViewer } from './events/EventsViewer.tsx';
import { LanguageModelTab } from './LanguageModelTab.tsx';

const InvoicingSetup = lazy(() => import('./invoicing/InvoicingSetup.tsx'));

const SETTINGS = '/organization-settings';
const CONNECTIONS = `${SETTINGS}/gestionar-conexiones`;

/** All that the owner decides for the whole company. The connections have an address of their own. */
export default function OrganizationSettingsScreen() {
  const { t } = useTexts();
  const navigate = useNavigate();
  const { pathname, state } = useLocation();
  const { hasPermission, hasFullAccess } = usePermissions();
  const tabs = [
    hasPermission('company', 'read') && {
      name: 'company-info',
      text: t('organizationSettings.organizationTab'),
      content: <CompanyTab />,
    },
    hasFullAccess && {
      name: 'companies',
      text: t('organizationSettings.companiesTab'),
      content: <CompaniesTab />,
    },
    hasPermission('settings.organizationSettings', 'read') && {
      name: 'additional-settings',
      text: t('organizationSettings.additionalSettingsTab'),
      content: <LanguageModelTab />,
    },
    hasPermission('domainEventTraces', 'read') && {
      name: 'events',
      text: t('organizationSettings.eventsTab'),
      content: <EventsViewer />,
    },
    {
      name: 'manage-connections',
      text: t('organizationSettings.manageConnections'),
      content: <ConnectionsTab />,
    },
    {
      name: 'electronic-invoicing',
      text: t('organizationSettings.invoicingTab'),
      content: <InvoicingSetup />,
    },
  ].filter(tab => tab !== false);
  return (
    <>
      <DataSource />
      <Tabs
        label={t('organizationSettings.tabs')}
        tabs={tabs}
        open={pathname.startsWith(CONNECTIONS) ? 'manage-connections' : (state?.tab ?? tabs[0]?.name)}
        onOpen={tab => navigate(tab === 'manage-connections' ? CONNECTIONS : SETTINGS, { state: { tab } })}
      />
    </>
  );
}
