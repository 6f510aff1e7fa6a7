import type * as es from '../es/refusals.ts';

/** English translations of the server's Spanish error messages. */
export const refusals: typeof es.refusals = {
  // Registers and sales
  'No se puede {{action}} porque la terminal {{terminal}} tiene una caja abierta. Ciérrala antes de continuar.':
    'You cannot {{action}} while the register of terminal {{terminal}} is open. Close it first.',
  'No se puede eliminar esta terminal porque tiene un ciclo administrativo abierto. Termínalo antes de continuar.':
    'You cannot delete this terminal while it has an open cycle. End it first.',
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
  'Los saldos de los fondos cambiaron. Revisa los valores.':
    'The balances of the funds have changed. Check the amounts.',
  'Debe abrir caja para la terminal antes de {{action}}': 'Open the register first',
  'La caja abierta no tiene configurado el método de pago seleccionado':
    'The open register does not take this payment method',
  'El dinero que contó una caja cerrada conserva su valor y su método de pago':
    'Money that a closed register has counted keeps its amount and its payment method',
  'Lo que ya se abonó a una cuenta fiada conserva su valor y su método de pago':
    'What was paid on account keeps its amount and its payment method',
  'Otra caja recibió o devolvió dinero de esta venta. Revisa la cuenta y cobra de nuevo.':
    'Another till has taken or returned money for this sale. Check the account and charge again.',
  'Se debían {{was}}, desde entonces se pagaron {{paid}}, y ahora se deben {{is}}. Revisa si este abono ya está registrado.':
    '{{was}} were owed, {{paid}} were paid since, and {{is}} are owed now. Check whether this payment is booked already.',
  'Se debían {{was}}, y ahora se deben {{is}}. Revisa si este abono ya está registrado.':
    '{{was}} were owed, and {{is}} are owed now. Check whether this payment is booked already.',
  'La venta cambió en otra caja. Revisa los valores.':
    'The sale was changed at another till. Check the amounts.',
  'Esta venta anulada ya se vendió de nuevo: {{sale}}. Si hay que venderla otra vez, restáurala en Pedidos POS.':
    'This voided sale was already sold again: {{sale}}. To sell it once more, restore it in POS Orders.',
  'El servidor ya no tiene esta venta. Lo que le agregaste sigue aquí, en una cuenta aparte.':
    'The server no longer has this sale. What you added to it is still here, on an account of its own.',
  'Otra persona cambió la venta. Ábrela de nuevo.': 'Somebody else has changed the sale. Open it again.',
  'Ya hay personas que pagaron su parte. Cobra el resto antes de cerrar la cuenta.':
    'Some people have paid their share. Charge the rest before you close the table.',
  'La cuenta pertenece a {{place}}': 'The table belongs to another place',
  'La cuenta no tiene una terminal asociada': 'The sale has no terminal: choose one',

  // Analyses
  'Error generating {{analysis}}: {{reason}}': '{{reason}}',
  'Error connecting to AI service{{more}}': 'The AI service did not answer. Try again in a few minutes.',
  'OpenAI API key not found{{more}}': 'OpenAI API key not configured',
  'Insufficient {{kind}} data for {{analysis}}': 'There are not enough sales for this analysis yet',

  // Credit
  'No se puede editar una cuenta fiada liquidada. Anula la venta o registra un ajuste.':
    'A sale on credit that was paid off cannot be changed. Cancel it instead.',
  'Esta cuenta fiada ya tiene abonos: solo recibe más productos y pagos, a nombre del mismo cliente.':
    'This sale on credit is partly paid: it only takes more goods and payments, for the same client.',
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
  'El descuento y el impuesto no pueden ser menores que 0': 'Discount and tax cannot be less than zero',
  'Un descuento es mayor que el valor de su línea': 'A discount is more than its line is worth',
  'No se puede {{action}} una cotización convertida': 'The quotation became a sale and cannot be changed',
  'La cotización ya fue convertida': 'The quotation has already become a sale',
  'La cotización cambió. Revisa el cliente y el total.':
    'The quotation has changed. Check the client and the total.',
  'Selecciona una ubicación para convertir la cotización': 'Choose the location that sells it',

  // Electronic invoices
  'Falta configurar {{setting}} en el backend principal.': 'The server lacks the setting {{setting}}',
  'El servidor está en modo de práctica: nada llega a la DIAN.':
    'The server is in practice mode: nothing reaches the tax authority.',
  'Modo de práctica: nada llega a la DIAN.': 'Practice mode: nothing reaches the tax authority.',
  'El servicio de facturación electrónica no respondió. Intenta de nuevo en unos minutos.':
    'The billing service did not answer. Try again in a few minutes.',
  'El servicio de facturación dio una respuesta que no se entiende. Consulta el estado.':
    'The billing service gave an answer that makes no sense. Ask for the status.',
  'Esta nota ya no hace falta.': 'This note is not needed any more.',
  'El servicio de facturación no encuentra el documento.': 'The billing service cannot find the document.',
  'El servicio de facturación no encuentra el documento. Envíalo de nuevo en Ajustes avanzados, Enviadas: conserva su número.':
    'The billing service cannot find the document. Send it again under Advanced settings, Sent: it keeps its number.',
  '{{reason}}El primer envío pudo llegar: busca {{document}} en el servicio de facturación antes de facturar lo mismo otra vez.':
    '{{reason}}The first attempt may have arrived: look for {{document}} at the billing service before you invoice the same again.',
  'Este documento se envió en otro ambiente de la DIAN.':
    'This document was sent in another environment of the tax authority.',
  'Error remoto DIAN ({{status}})': 'The billing service refused with error {{status}}',
  'La API DIAN no devolvio {{thing}}': 'The billing service did not register the company. Save it again.',
  'Primero registra la empresa.': 'Register the company first.',
  'No puedes facturar aun. Faltan: {{items}}': 'You cannot invoice yet. Missing: {{items}}',
  'Faltan: {{items}}': 'Missing: {{items}}',
  'Debes adjuntar el certificado P12.': 'Choose the P12 certificate.',
  'Debes enviar la clave del certificado P12.': 'Enter the password of the certificate.',
  'La contraseña no abre el certificado.': 'The password does not open the certificate.',
  'El certificado P12 no se abrió a tiempo. Intenta de nuevo.':
    'The certificate took too long to open. Try again.',
  'El certificado venció el {{day}}.': 'The certificate expired on {{day}}.',
  'El archivo no es un certificado P12 válido.': 'The file is not a valid P12 certificate.',
  'El certificado no puede pesar más de 1 MB.': 'The certificate can have 1 MB at most.',
  'Este tipo de documento no existe.': 'There is no document of this type.',
  'Este documento no existe.': 'This document does not exist.',
  'Este documento ya se está enviando. Consulta el estado.':
    'This document is being sent already. Ask for its status.',
  'Ninguna venta tiene este número.': 'No sale has this number.',
  'Esta factura es de la venta {{sale}}.': 'This invoice belongs to the sale {{sale}}.',
  'En producción no se factura el ejemplo. Elige una venta o escribe los datos de la factura.':
    'In production the sample is not invoiced. Choose a sale or enter the data of the invoice.',
  'La venta está anulada.': 'The sale was cancelled.',
  'El total de la venta cambió. Revísalo y envía el documento de nuevo.':
    'The total of the sale has changed. Check it and send the document again.',
  'El cliente de la venta cambió. Crea el documento de nuevo en Ajustes avanzados, Pruebas.':
    'The client of the sale has changed. Create the document again in the advanced settings, under Tests.',
  'Esta venta ya tiene la factura {{number}}. Envíala de nuevo. Si la rechazan y el servicio de facturación no la tiene, anula la venta y hazla otra vez.':
    'This sale already has the invoice {{number}}. Send it again. If it is refused and the billing service does not have it, cancel the sale and make it anew.',
  'Esta venta ya tiene la factura {{number}}.': 'This sale already has the invoice {{number}}.',
  'El número {{number}} ya es de otra factura.': 'Another invoice already has the number {{number}}.',
  'El último número debe ser un número.': 'The last number must be a number.',
  'Falta el rango de numeración de la resolución.': 'The range of numbers of the resolution is missing.',
  'La resolución no tiene más números. Revisa el rango y el último número usado.':
    'The resolution has no numbers left. Check its range and the last number used.',
  'La fecha de la factura no es válida.': 'The date of the invoice is not valid.',
  'Ingresa un ZipKey para validar': 'Enter a ZipKey',
  'Falta el nombre o la identificación del cliente.': 'The name or the tax number of the client is missing.',
  'El documento necesita al menos un producto.': 'The document needs at least one product.',
  'La cantidad de cada producto debe ser mayor que cero.':
    'The quantity of each product must be greater than zero.',
  'Un valor no es un número.': 'One of the amounts is not a number.',
  'El total del documento no coincide con sus productos.': 'The total differs from the sum of the products.',
  'Los impuestos o descuentos de los productos suman más que los del documento.':
    'The taxes or discounts of the products are more than those of the document.',
  'Un producto sin valor no puede tener impuesto.': 'A product without a price cannot have a tax.',
  'Elige la factura aceptada que corrige esta nota.': 'Choose the accepted invoice that this note corrects.',
  'De esta factura solo quedan {{left}} por acreditar. Haz la nota por ese valor, sin elegir la venta.':
    'Only {{left}} of this invoice can still be credited. Make the note for that amount, without choosing the sale.',
  'Esta factura ya tiene notas crédito por todo su valor.':
    'Credit notes have already taken back all of this invoice.',
  'El correo del cliente no es una dirección válida.': 'The e-mail address of the client is not valid.',
  'Falta el correo del remitente.': 'The address of the sender is missing.',
  'Falta el host SMTP.': 'The SMTP host is missing.',
  'El servidor de correo no respondió. Revisa el host, el puerto y SSL / TLS.':
    'The mail server did not answer. Check host, port and SSL / TLS.',
  'El servidor de correo no aceptó el usuario o la clave.':
    'The mail server refused the user or the password.',
  'El servidor de correo no aceptó la dirección del cliente o la del remitente.':
    'The mail server refused the address of the client or the sender.',
  'El servidor de correo no aceptó el mensaje.': 'The mail server refused the message.',
  'El host SMTP está en la red del servidor. Solo puede usarlo la empresa que lo administra.':
    "The SMTP host is on the server's network. Only the company that runs the server can use it.",
  'No se pudo preparar el correo.': 'The e-mail could not be written.',
  'El servicio de facturación no entregó estos archivos: {{kinds}}.':
    'The billing service did not give these files: {{kinds}}.',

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
  'Ya existe {{what}} con ese código': 'This code is already in use',
  'Fondo no encontrado': 'This fund does not exist any more',
  'Categoría no encontrada': 'This category does not exist any more',
  'El fondo por defecto de la categoría no existe': 'The fund of the category does not exist any more',
  '{{what}} es obligatorio': 'Something is missing',
  '{{what}} no pertenece a la compañía': 'This record does not exist any more',

  // Documents and payments
  'Debes subir exactamente dos PDFs: RUT y documento DIAN.':
    'Choose two PDFs: the RUT and a document of the DIAN.',
  'Solo se permiten archivos PDF.': 'Only PDF files can be read.',
  'Ya procesaste documentos 2 veces en esta sesion.{{more}}':
    'You have read documents twice since you signed in. Type the rest yourself.',
  'No se pudo leer suficiente texto de{{more}}':
    'The PDF holds too little text. Use one that was not scanned, or type the data yourself.',
  'Debes subir un PDF DIAN valido.': 'Choose a PDF of the DIAN.',
  'No fue posible encontrar datos de software o set de pruebas en el PDF DIAN.':
    'The PDF names neither the software nor the test set.',
  'Debes adjuntar una factura en PDF o imagen.': 'Choose an invoice, as a PDF or a picture.',
  'Formato no soportado. Usa PDF, JPG, PNG o WEBP.': 'Only PDF, JPG, PNG and WEBP files can be read.',
  'No se pudo leer texto suficiente del PDF.{{more}}':
    'The PDF holds too little text. If it was scanned, choose a picture of the invoice.',
  'OpenAI no devolvio un JSON valido.': 'OpenAI gave no usable answer. Try again.',
  'OpenAI no acepta la clave de la empresa.': 'OpenAI does not accept the key of the company.',
  'OpenAI no acepta este documento.': 'OpenAI does not accept this document.',
  'El documento es demasiado grande para OpenAI.': 'The document is too large for OpenAI.',
  'OpenAI recibe demasiadas solicitudes. Intenta de nuevo en unos minutos.':
    'OpenAI gets too many requests. Try again in a few minutes.',
  'OpenAI no responde. Intenta de nuevo en unos minutos.':
    'OpenAI does not answer. Try again in a few minutes.',
  'La lectura de documentos no esta disponible en este dispositivo.': 'This device cannot read documents.',
  'Debes enviar transactionId, trnId o reference para validar el pago Nequi.':
    'Which payment? Its reference is missing.',
  'Nequi no pudo validar el estado del pago.': 'Nequi could not say whether the payment went through.',
  'Nequi rechazo la autenticacion OAuth.': 'Nequi does not accept the credentials of this server.',
  'Nequi no devolvio access_token.': 'Nequi gave no usable answer. Try again.',
  'Faltan variables Nequi: {{names}}': 'This server is not set up for Nequi: {{names}} are missing.',

  'La descripción es obligatoria para registrar una salida de stock': 'Say why the goods leave',
  'No fue posible {{action}}': 'Something went wrong on the server',
  'No tienes permiso para {{action}}': 'You may not do this',
  'connect E{{reason}}':
    'The scale could not be reached. Check the address, the port and that it is switched on.',
  'getaddrinfo {{reason}}':
    'The scale could not be reached. Check the address, the port and that it is switched on.',
  'read E{{reason}}': 'The scale has hung up',
  'No se pudo leer el conector': 'The scale could not be read',
};
