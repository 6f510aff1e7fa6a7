import type * as es from '../es/refusals.ts';

/** What the server refuses in Spanish, for those who read English. */
export const refusals: typeof es.refusals = {
  // Registers and sales
  'No se puede {{deed}} porque la terminal {{terminal}} tiene una caja abierta. Cierra la sesión de caja {{session}} antes de continuar.':
    'You cannot {{deed}} while the register of terminal {{terminal}} is open. Close it first.',
  'modificar esta terminal': 'change this terminal',
  'eliminar esta terminal': 'delete this terminal',
  'modificar este método de pago': 'change this payment method',
  'eliminar este método de pago': 'delete this payment method',
  'Cada caja debe tener nombre': 'Each register needs a name',
  'La caja "{{name}}" debe tener al menos un método de pago': 'The register {{name}} needs a payment method',
  'Un método de pago no puede pertenecer a más de una caja': 'A payment method belongs to one register only',
  'El método de pago {{id}} no está activo o no pertenece a la compañía':
    'One of the payment methods is switched off',
  'La ubicación {{id}} no existe o no pertenece a la compañía {{company}}':
    'The location does not exist any more',
  'location_id es obligatorio para crear la terminal': 'Choose a location for the terminal',
  'El total de la cotización no puede ser menor que 0': 'The total of a quotation cannot be less than zero',
  'Esta terminal es de otra ubicación': 'This terminal is at another location',
  'terminal_id es obligatorio para abrir caja': 'Choose a terminal',
  'No hay cajas registradas para esta terminal': 'This terminal has no registers yet',
  'Sesión de caja no encontrada': 'This register session does not exist any more',
  'La caja registró otras ventas mientras la contabas. Revisa los valores.':
    'The register took other sales while you were counting. Check the amounts.',
  'Debe abrir caja para la terminal antes de {{deed}}': 'Open the register first',
  'La caja abierta no tiene configurado el método de pago seleccionado':
    'The open register does not take this payment method',
  'El dinero que contó una caja cerrada conserva su valor y su método de pago':
    'Money that a closed register has counted keeps its amount and its payment method',
  'Otra persona cambió la venta. Ábrela de nuevo.': 'Somebody else has changed the sale. Open it again.',
  'Ya hay personas que pagaron su parte. Cobra el resto antes de cerrar la cuenta.':
    'Some people have paid their share. Charge the rest before you close the table.',
  'La cuenta pertenece a {{place}}': 'The table belongs to another place',
  'La cuenta no tiene una terminal asociada': 'The sale has no terminal: choose one',

  // Credit
  'No se puede editar una cuenta fiada liquidada. Anula la venta o registra un ajuste.':
    'A sale on credit that was paid off cannot be changed. Cancel it instead.',
  'Esta cuenta ya no tiene saldo pendiente': 'Nothing is owed for this sale any more',
  'Esta cuenta ya fue liquidada o no está pendiente': 'Nothing is owed for this sale any more',
  'Cuenta fiada no encontrada': 'This sale does not exist any more',
  'ID de venta requerido': 'Choose a sale',
  'Debe seleccionar un método de pago y un valor para abonar': 'Choose a payment method and an amount',
  'El abono debe ser mayor a cero': 'The payment must be greater than zero',
  'El abono no puede ser mayor al saldo pendiente': 'The payment is more than what is owed',

  // Quotations
  'Cotización no encontrada': 'This quotation does not exist any more',
  'La cotización debe tener al menos un item': 'The quotation needs at least one line',
  'Selecciona productos o servicios válidos': 'Choose products or services',
  'Producto o servicio no encontrado: {{id}}': 'One of the products is not in the catalog any more',
  'La cantidad debe ser mayor a 0': 'The quantity must be greater than zero',
  'El precio debe ser mayor o igual a 0': 'A price cannot be less than zero',
  'No se puede {{deed}} una cotización convertida': 'The quotation became a sale and cannot be changed',
  'La cotización ya fue convertida': 'The quotation has already become a sale',
  'Selecciona una ubicación para convertir la cotización': 'Choose the location that sells it',

  // Cash
  'El valor del movimiento debe ser mayor a cero': 'The amount must be greater than zero',
  'Selecciona si el movimiento es entrada o salida': 'Choose whether money comes in or goes out',
  'La categoría {{name}} solo permite {{what}}': 'The category {{name}} does not allow this',
  'Selecciona un método de pago activo de la compañía': 'Choose a payment method that is in use',
  'Selecciona un fondo activo{{more}}': 'Choose a fund that is in use',
  'Selecciona una categoría activa{{more}}': 'Choose a category that is in use',
  'Selecciona un punto de venta permitido para consultar caja operativa': 'Choose a terminal',
  'Selecciona una terminal POS válida': 'Choose a terminal',
  'La base inicial no puede ser negativa': 'The base cannot be less than zero',
  'Ya existe un ciclo administrativo abierto para este punto': 'This terminal already has an open cycle',
  'El ciclo administrativo está cerrado': 'The cycle is closed',
  'El ciclo administrativo ya está cerrado': 'The cycle is already closed',
  'El ciclo administrativo no existe': 'This cycle does not exist any more',
  'Ya existe {{what}} con ese código': 'This code is already in use',
  'Fondo no encontrado': 'This fund does not exist any more',
  'Categoría no encontrada': 'This category does not exist any more',
  'El fondo por defecto de la categoría no existe': 'The fund of the category does not exist any more',
  '{{what}} es obligatorio': 'Something is missing',
  '{{what}} no pertenece a la compañía': 'This record does not exist any more',

  'La descripción es obligatoria para registrar una salida de stock': 'Say why the goods leave',
  'No fue posible {{deed}}': 'Something went wrong on the server',
  'No tienes permiso para {{deed}}': 'You may not do this',
  'No se pudo leer el conector': 'The scale could not be read',
};
