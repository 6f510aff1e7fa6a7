/*
 * Places the catalog of integrations and the screen for weighing devices side by side as two named
 * tabs. Both are handed over as ready elements, and showing them is left to Tabs.
 */
import { useTexts } from '../shell/texts/useTexts.ts';
import { Tabs } from '../shell/ui/Tabs.tsx';
import { ConnectorsCatalog } from './connectors/ConnectorsCatalog.tsx';
import WeightDeviceConnectionsScreen from './scales/WeightDeviceConnectionsScreen.tsx';

export function ConnectionsTab() {
  const { t } = useTexts();
  return (
    <Tabs
      label={t('connections.tabs')}
      tabs={[
        { name: 'integrations', text: t('connections.integrations'), content: <ConnectorsCatalog /> },
        {
          name: 'weight-devices',
          text: t('connections.scales'),
          content: <WeightDeviceConnectionsScreen />,
        },
      ]}
    />
  );
}
