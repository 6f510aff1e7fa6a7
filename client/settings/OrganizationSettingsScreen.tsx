/*
 * Puts the connection card above a set of tabs, whose list depends on what the user may see. Which
 * tab is open is not held in the component: it is read from the router's location, and opening a
 * tab navigates. That way the browser's back and forward buttons also move between tabs.
 */
import type { ReactNode } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { usePermissions } from '../shell/session/permissions.ts';
import type { Dictionary } from '../shell/texts/translator.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Tabs } from '../shell/ui/Tabs.tsx';
import { CompaniesTab } from './CompaniesTab.tsx';
import { ConnectionsTab } from './ConnectionsTab.tsx';
import { CompanyTab } from './company/CompanyTab.tsx';
import { DataSource } from './DataSource.tsx';
import { EventsViewer } from './events/EventsViewer.tsx';
import { InvoicingSetup } from './invoicing/InvoicingSetup.tsx';
import { LanguageModelTab } from './LanguageModelTab.tsx';

const SETTINGS = '/organization-settings';
/**
 * Path of the connections tab. It is matched as a prefix, so deeper paths under it open that tab
 * too.
 */
const CONNECTIONS = `${SETTINGS}/gestionar-conexiones`;

/** Company-wide settings in tabs. The tab of the connections has its own URL. */
export default function OrganizationSettingsScreen() {
  const { t } = useTexts();
  const navigate = useNavigate();
  // A pathname under CONNECTIONS decides first, then the tab named in the navigation state, then
  // the first tab in the list.
  const { pathname, state } = useLocation();
  const { hasPermission, hasFullAccess } = usePermissions();
  const tab = (name: string, text: keyof Dictionary['organizationSettings'], content: ReactNode) => ({
    name,
    text: t(`organizationSettings.${text}`),
    content,
  });
  // A missing permission leaves false in the list, which the filter removes. Order matters,
  // because the first remaining entry opens by default. The last two entries need no permission
  // here, so the list is never empty and a user without any of the others starts on the
  // connections.
  const tabs = [
    hasPermission('company', 'read') && tab('company-info', 'organizationTab', <CompanyTab />),
    hasFullAccess && tab('companies', 'companiesTab', <CompaniesTab />),
    hasPermission('settings.organizationSettings', 'read') &&
      tab('additional-settings', 'additionalSettingsTab', <LanguageModelTab />),
    hasPermission('domainEventTraces', 'read') && tab('events', 'eventsTab', <EventsViewer />),
    tab('manage-connections', 'manageConnections', <ConnectionsTab />),
    tab('electronic-invoicing', 'invoicingTab', <InvoicingSetup />),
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
