import type * as es from '../es/catalog.ts';

export const products: typeof es.products = {
  title: 'Products Management',
  addProduct: 'Add Product',
  viewProduct: 'View Product',
  deleteProduct: 'Delete Product',
  searchPlaceholder: 'Search products...',
  productName: 'Product',
  sku: 'SKU',
  category: 'Category',
  unit: 'Unit',
  costPrice: 'Cost Price',
  sellingPrice: 'Selling Price',
  noSku: 'No SKU',
  noCategory: 'No category',
  noProducts: 'No products found.',
  emptyNote: 'Here you will see what you sell, with its price and stock.',
  deleteConfirmDesc: 'Are you sure you want to delete "{{name}}"? This action cannot be undone.',
  deleteSuccess: 'Product deleted',
  description: 'Description',
  noDescription: 'No description provided',
  product: 'Product',
  service: 'Service',
  kind: 'Kind',
  kinds: { all: 'All', product: 'Products', service: 'Services' },
  expiry: 'Expiry',
  neverExpires: 'Not applicable',
  noDate: 'No date',
  daysAgo: '{{count}} days ago',
  today: 'Expires today',
  inDays: 'In {{count}} days',
  expiries: { expired: 'Expired', critical: 'Critical', warning: 'Soon', ok: 'Good' },
};

export const stockMovements: typeof es.stockMovements = {
  title: 'Stock Movements',
  noun: 'Movements',
  addMovement: 'Add Movement',
  product: 'Product',
  movementType: 'Type',
  quantity: 'Quantity',
  location: 'Location',
  date: 'Date',
  noMovements: 'No movements found.',
  emptyNote: 'Record what arrives at the shop so that you can sell it.',
};

export const contacts: typeof es.contacts = {
  contactPerson: 'Contact Person',
  email: 'Email',
  phone: 'Phone',
  address: 'Address',
};

export const clients: typeof es.clients = {
  title: 'Clients Management',
  searchPlaceholder: 'Search clients...',
  none: 'No clients found.',
  emptyNote: 'Keep those who buy on credit and those who want an invoice.',
  deleteConfirmTitle: 'Delete Client',
  deleteSuccess: 'Client deleted',
};

export const suppliers: typeof es.suppliers = {
  title: 'Suppliers Management',
  searchPlaceholder: 'Search suppliers...',
  none: 'No suppliers found.',
  emptyNote: 'Keep those from whom you buy what you sell.',
  deleteConfirmTitle: 'Delete Supplier',
  deleteSuccess: 'Supplier deleted',
};

export const categories: typeof es.categories = {
  title: 'Categories Management',
  searchPlaceholder: 'Search categories...',
  none: 'No categories found.',
  emptyNote: 'Group your products to find them faster while selling.',
  deleteConfirmTitle: 'Delete Category',
  deleteSuccess: 'Category deleted',
};

export const locations: typeof es.locations = {
  title: 'Locations Management',
  searchPlaceholder: 'Search locations...',
  none: 'No locations found.',
  emptyNote: 'A location is a place where you sell or keep goods.',
  deleteConfirmTitle: 'Delete Location',
  deleteSuccess: 'Location deleted',
};

export const presentations: typeof es.presentations = {
  action: 'Presentations',
  title: 'Presentations: {{name}}',
  note: 'Say how this product is sold: by piece, box or dozen.',
  save: 'Save presentations',
  saved: 'Presentations saved',
  option: 'Option #{{number}}',
  main: 'Main',
  makeMain: 'Make main',
  name: 'Name',
  namePlaceholder: 'Piece, Box, Dozen...',
  equivalence: 'Equivalence',
  equivalenceNote: 'How many base units it stands for.',
  unit: 'Visible unit',
  noUnit: 'No unit',
  barcode: 'Barcode',
  active: 'Active',
  add: 'Add presentation',
};

export const catalog: typeof es.catalog = {
  all: 'Catalog',
  allNote: 'Products and services',
  productsNote: 'Taken from stock',
  servicesNote: 'Not taken from stock',
  categoriesNote: 'As the catalog has them',
  value: 'Stock value',
  valueNote: '{{count}} products in stock',
  margin: 'Avg. margin',
  marginNote: 'Of the selling price',
  expiring: 'Expiring',
  expiringNote: '{{critical}} critical · {{soon}} soon',
};
