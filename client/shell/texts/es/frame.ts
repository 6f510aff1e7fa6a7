export const layout = {
  inventoryManagement: 'Gestión de Inventario',
  pointOfSale: 'Punto de venta',
  welcomeUser: 'Bienvenido/a, {{name}}',
  closeMenu: 'Cerrar menú de navegación',
  openMenu: 'Abrir menú',
  sell: 'Vender',
};

export const navigation = {
  dashboard: 'Panel de Control',
  inventoryOverview: 'Inventario',
  users: 'Usuarios',
  roles: 'Roles',
  locations: 'Ubicaciones',
  suppliers: 'Proveedores',
  clients: 'Clientes',
  categories: 'Categorías',
  products: 'Productos',
  measurementUnits: 'Unidades de medida',
  stockMovement: 'Movimiento de Stock',
  operationalCash: 'Caja Operativa',
  reservedQuantity: 'Cantidad Reservada',
  paymentMethods: 'Métodos de Pago',
  posTerminals: 'Terminales POS',
  posOrders: 'Pedidos POS',
  quotations: 'Cotizaciones',
  creditAccounts: 'Cuentas fiadas',
  connections: 'Gestionar conexiones',
  activities: 'Actividades',
  aiReports: 'Informes IA',
  reports: 'Informes',
  settings: 'Configuración',
  sale: 'Venta',
};

export const later = {
  title: 'Esta pantalla está en camino',
  note: 'Todavía la estamos construyendo. Tus datos están a salvo.',
};
