export const products = {
  title: 'Gestión de Productos',
  addProduct: 'Añadir Producto',
  viewProduct: 'Ver Producto',
  deleteProduct: 'Eliminar Producto',
  searchPlaceholder: 'Buscar productos...',
  productName: 'Producto',
  sku: 'SKU',
  category: 'Categoría',
  unit: 'Unidad',
  costPrice: 'Precio de Coste',
  sellingPrice: 'Precio de Venta',
  noSku: 'Sin SKU',
  noCategory: 'Sin categoría',
  noProducts: 'No se encontraron productos.',
  emptyNote: 'Aquí verás lo que vendes, con su precio y sus existencias.',
  deleteConfirmDesc: '¿Estás seguro/a de que deseas eliminar "{{name}}"? Esta acción es irreversible.',
  deleteSuccess: 'Producto eliminado',
  description: 'Descripción',
  noDescription: 'Sin descripción proporcionada',
  product: 'Producto',
  service: 'Servicio',
  kind: 'Tipo',
  kinds: { all: 'Todos', product: 'Productos', service: 'Servicios' },
  expiry: 'Vencimiento',
  neverExpires: 'No aplica',
  noDate: 'Sin fecha',
  daysAgo: 'Hace {{count}} días',
  today: 'Vence hoy',
  inDays: 'En {{count}} días',
  expiries: { expired: 'Vencido', critical: 'Crítico', warning: 'Próximo', ok: 'Vigente' },
};

export const stockMovements = {
  title: 'Movimientos de Stock',
  noun: 'Movimientos',
  addMovement: 'Añadir Movimiento',
  product: 'Producto',
  movementType: 'Tipo',
  quantity: 'Cantidad',
  location: 'Ubicación',
  date: 'Fecha',
  noMovements: 'No se encontraron movimientos.',
  emptyNote: 'Registra lo que llega a la tienda para poder venderlo.',
};

export const contacts = {
  contactPerson: 'Persona de Contacto',
  email: 'Correo Electrónico',
  phone: 'Teléfono',
  address: 'Dirección',
};

export const clients = {
  title: 'Gestión de Clientes',
  searchPlaceholder: 'Buscar clientes...',
  none: 'No se encontraron clientes.',
  emptyNote: 'Guarda a quien le fías y a quien le entregas factura.',
  deleteConfirmTitle: 'Eliminar Cliente',
  deleteSuccess: 'Cliente eliminado',
};

export const suppliers = {
  title: 'Gestión de Proveedores',
  searchPlaceholder: 'Buscar proveedores...',
  none: 'No se encontraron proveedores.',
  emptyNote: 'Guarda a quién le compras lo que vendes.',
  deleteConfirmTitle: 'Eliminar Proveedor',
  deleteSuccess: 'Proveedor eliminado',
};

export const categories = {
  title: 'Gestión de Categorías',
  searchPlaceholder: 'Buscar categorías...',
  none: 'No se encontraron categorías.',
  emptyNote: 'Agrupa tus productos para encontrarlos más rápido al vender.',
  deleteConfirmTitle: 'Eliminar Categoría',
  deleteSuccess: 'Categoría eliminada',
};

export const locations = {
  title: 'Gestión de Ubicaciones',
  searchPlaceholder: 'Buscar ubicaciones...',
  none: 'No se encontraron ubicaciones.',
  emptyNote: 'Una ubicación es un punto donde vendes o guardas mercancía.',
  deleteConfirmTitle: 'Eliminar Ubicación',
  deleteSuccess: 'Ubicación eliminada',
};

export const presentations = {
  action: 'Presentaciones',
  title: 'Presentaciones: {{name}}',
  note: 'Define cómo se vende este producto: por unidad, caja o docena.',
  save: 'Guardar presentaciones',
  saved: 'Presentaciones guardadas',
  option: 'Opción #{{number}}',
  main: 'Principal',
  makeMain: 'Hacer principal',
  name: 'Nombre',
  namePlaceholder: 'Unidad, Caja, Docena...',
  equivalence: 'Equivalencia',
  equivalenceNote: 'Cuántas unidades base representa.',
  unit: 'Unidad visible',
  noUnit: 'Sin unidad',
  barcode: 'Código de barras',
  active: 'Activa',
  add: 'Agregar presentación',
};

export const catalog = {
  all: 'Catalogo',
  allNote: 'Productos y servicios',
  productsNote: 'Descuentan inventario',
  servicesNote: 'Sin descuento de stock',
  categoriesNote: 'Valores reales del catalogo',
  value: 'Valor inventario',
  valueNote: '{{count}} productos con existencias',
  margin: 'Margen prom.',
  marginNote: 'Sobre precio de venta',
  expiring: 'Por vencer',
  expiringNote: '{{critical}} críticos · {{soon}} próximos',
};
