import { useTexts } from '../shell/texts/useTexts.ts';
import { ConnectorsCatalog } from './connectors/ConnectorsCatalog.tsx';
import { SettingsTabs } from './SettingsTabs.tsx';
import WeightDeviceConnectionsScreen from './scales/WeightDeviceConnectionsScreen.tsx';

export function ConnectionsTab() {
  const { t } = useTexts();
  return (
    <SettingsTabs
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
