/** Connectors: ID, name, category and badge. */
export const connectorCatalog = (
  [
    ['openapi', 'REST API / OpenAPI', 'universal', 'Recommended'],
    ['socket-tcp', 'Socket TCP', 'universal', 'Developer'],
    ['websocket', 'WebSocket', 'universal', 'Available'],
    ['vantiro-organizations', 'Organizaciones Vantiro', 'enterprise', 'Enterprise'],
    ['salesforce', 'Salesforce', 'popular', 'Popular'],
    ['hubspot', 'HubSpot', 'popular', 'Popular'],
    ['stripe', 'Stripe', 'popular', 'Available'],
    ['shopify', 'Shopify', 'popular', 'Available'],
    ['google-sheets', 'Google Sheets', 'universal', 'Easy setup'],
    ['airtable', 'Airtable', 'universal', 'Available'],
    ['webhook', 'Custom Webhook', 'universal', 'Developer'],
    ['zendesk', 'Zendesk', 'enterprise', 'Available'],
    ['slack', 'Slack', 'enterprise', 'Optional'],
    ['sap', 'SAP', 'enterprise', 'Enterprise'],
    ['dynamics365', 'Microsoft Dynamics 365', 'enterprise', 'Enterprise'],
  ] as const
).map(([id, name, category, badge]) => ({ id, name, category, badge }));
