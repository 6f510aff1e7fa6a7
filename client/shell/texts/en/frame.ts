import type * as es from '../es/frame.ts';

export const layout: typeof es.layout = {
  inventoryManagement: 'Inventory Management',
  pointOfSale: 'Point of Sale',
  welcomeUser: 'Welcome, {{name}}',
  closeMenu: 'Close navigation menu',
  openMenu: 'Open menu',
  sell: 'Sell',
};

export const navigation: typeof es.navigation = {
  dashboard: 'Dashboard',
  inventoryOverview: 'Inventory',
  users: 'Users',
  roles: 'Roles',
  locations: 'Locations',
  suppliers: 'Suppliers',
  clients: 'Clients',
  categories: 'Categories',
  products: 'Products',
  measurementUnits: 'Measurement units',
  stockMovement: 'Stock Movement',
  operationalCash: 'Operational Cash',
  reservedQuantity: 'Reserved Quantity',
  paymentMethods: 'Payment Methods',
  posTerminals: 'POS Terminals',
  posOrders: 'POS Orders',
  quotations: 'Quotations',
  creditAccounts: 'Credit accounts',
  connections: 'Manage connections',
  activities: 'Activities',
  aiReports: 'AI Reports',
  reports: 'Reports',
  settings: 'Settings',
  sale: 'Sale',
};

export const later: typeof es.later = {
  title: 'This screen is on its way',
  note: 'We are still building it. Your data is safe.',
};
