import type { connectors } from '../../shell/texts/es/connections.ts';

export type ConnectorCategory = 'universal' | 'popular' | 'enterprise';

interface ConnectorEntry {
  id: keyof typeof connectors.descriptions;
  name: string;
  category: ConnectorCategory;
  badge: string;
}

const entry = (
  id: ConnectorEntry['id'],
  name: string,
  category: ConnectorCategory,
  badge: string,
): ConnectorEntry => ({ id, name, category, badge });

export const connectorCatalog: readonly ConnectorEntry[] = [
  entry('openapi', 'REST API / OpenAPI', 'universal', 'Recommended'),
  entry('socket-tcp', 'Socket TCP', 'universal', 'Developer'),
  entry('websocket', 'WebSocket', 'universal', 'Available'),
  entry('vantiro-organizations', 'Organizaciones Vantiro', 'enterprise', 'Enterprise'),
  entry('salesforce', 'Salesforce', 'popular', 'Popular'),
  entry('hubspot', 'HubSpot', 'popular', 'Popular'),
  entry('stripe', 'Stripe', 'popular', 'Available'),
  entry('shopify', 'Shopify', 'popular', 'Available'),
  entry('google-sheets', 'Google Sheets', 'universal', 'Easy setup'),
  entry('airtable', 'Airtable', 'universal', 'Available'),
  entry('webhook', 'Custom Webhook', 'universal', 'Developer'),
  entry('zendesk', 'Zendesk', 'enterprise', 'Available'),
  entry('slack', 'Slack', 'enterprise', 'Optional'),
  entry('sap', 'SAP', 'enterprise', 'Enterprise'),
  entry('dynamics365', 'Microsoft Dynamics 365', 'enterprise', 'Enterprise'),
];
