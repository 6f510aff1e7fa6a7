/** Spanish translations of the server's English error messages. General patterns come last. */
export const refusals: Record<string, string> = {
  Forbidden: 'No tienes permiso para hacer esto',
  'This account was charged before': 'Esta cuenta ya se cobró. Ciérrala, y abre otra para lo que falte.',
  'This request_id belongs to another request':
    'El primer intento sí quedó guardado, con los datos de antes. Cierra esta ventana y revisa la lista.',
  'The first try was not stored': 'El primer intento no quedó guardado. Inténtalo de nuevo.',
  'These are too many entries at once. Send them in parts':
    'Son demasiados datos a la vez. Envíalos por partes.',
  'Compressed requests are not read': 'El servidor no lee solicitudes comprimidas.',
  'Only UTF-8 is read': 'El servidor solo lee texto en UTF-8.',
  'This list is too long. Ask for a part of it': 'Esta lista es demasiado larga. Pide solo una parte.',
  'This takes too long to read. Ask for a part of it': 'Leer esto tarda demasiado. Pide solo una parte.',
  'Company context is required{{more}}': 'Tu usuario no pertenece a ninguna empresa',

  // People and rights
  'Only somebody with the same rights can change this user':
    'Solo alguien con los mismos permisos puede cambiar este usuario',
  'Only somebody with the same rights can take rights from these people':
    'Alguien con este rol tiene más permisos que tú. No puedes quitarle ninguno.',
  'You cannot change your own role': 'No puedes cambiar tu propio rol',
  'You cannot change your own rights': 'No puedes cambiar tus propios permisos',
  'You cannot change a role that you have yourself': 'No puedes cambiar un rol que tú tienes',
  'You can only give permissions that you have yourself': 'Solo puedes dar permisos que tú tienes',
  'The role "{{name}}" cannot be renamed': 'El rol {{name}} no puede cambiar de nombre',
  'A company needs at least one administrator': 'La empresa necesita al menos un administrador',
  'Role with this name already exists': 'Ya existe un rol con este nombre',
  'Role name already exists': 'Ya existe un rol con este nombre',
  "Role '{{name}}' not found": 'El rol {{name}} ya no existe',
  'Cannot delete role that is assigned to users':
    'Hay usuarios con este rol. Dales otro antes de eliminarlo.',
  'User already has this role': 'El usuario ya tiene este rol',
  'User does not have this role': 'El usuario ya no tiene este rol',
  'Username already exists': 'Este nombre de usuario ya está en uso',
  'Email already exists': 'Ya existe un usuario con este correo',
  'Current password is incorrect': 'La contraseña actual no es correcta',
  '{{name}} must be at least 6 characters long': 'La contraseña debe tener al menos 6 caracteres',
  'Company has related business data and cannot be deleted automatically':
    'La empresa tiene datos del negocio y no se puede eliminar',
  'You cannot {{action}} the company currently assigned to your session':
    'No puedes hacer esto con la empresa en la que trabajas',

  // Goods
  'A product that is in stock cannot be deleted':
    'Todavía hay existencias de este producto. Registra su salida y luego elimínalo.',
  'A product that is in stock cannot become a service':
    'Todavía hay existencias de este producto. Registra su salida y luego conviértelo en servicio.',
  'A client who owes money cannot be deleted':
    'Este cliente tiene ventas fiadas sin pagar. Cóbralas o anúlalas y luego elimínalo.',
  'A location that has terminals, stock or sales cannot be deleted':
    'Esta ubicación tiene terminales, existencias o ventas y no se puede eliminar.',
  '{{kind}} price must be greater than or equal to 0': 'Un precio no puede ser menor que cero',
  'Validation failed: {{column}} must have at most two decimal places':
    'Un precio puede tener dos decimales como máximo',
  'A record with this {{columns}} already exists ({{values}})': 'Ya existe un registro igual: {{values}}',
  'A presentation with name "{{name}}" already exists for this product':
    'El producto ya tiene una presentación con el nombre {{name}}',
  'There are duplicate presentation names in the request': 'Hay dos presentaciones con el mismo nombre',
  'Only one presentation can be default': 'Solo una presentación puede ser la principal',
  'At least one presentation is required': 'El producto necesita al menos una presentación',
  'Invalid equivalence_units for presentation "{{name}}"':
    'La equivalencia de {{name}} debe ser mayor que cero',
  'Invalid sale_price for presentation "{{name}}"': 'El precio de {{name}} no puede ser menor que cero',
  'A unit with this code already exists': 'Ya existe una unidad con este código',
  'Global units cannot be edited here': 'Esta unidad es de todas las empresas y no se puede cambiar',
  'Quantity step must be greater than 0': 'El paso de venta debe ser mayor que cero',
  'Unit {{field}} is required and must be {{most}} characters or less':
    'El nombre, el símbolo y el código de la unidad son obligatorios y deben ser cortos',
  'Error creating stock movement: {{reason}}': '{{reason}}',
  'Error fetching inventory: {{reason}}': '{{reason}}',
  'Cannot perform OUT movement: No inventory record exists for this product at this location':
    'Este producto nunca ha estado en esta ubicación',
  'Quantity is not available. Available quantity: {{count}}': '{{count|Solo queda|Solo quedan}} {{count}}',
  'Quantity must be greater than 0{{more}}': 'La cantidad debe ser mayor que cero',
  'Reserved quantity must be a number': 'Escribe cuánto quieres reservar',
  'Reserved quantity cannot be negative': 'No se puede reservar menos que cero',

  // Analyses
  'Error generating {{analysis}}: {{reason}}': '{{reason}}',
  'Error connecting to AI service{{more}}':
    'El servicio de IA no respondió. Inténtalo de nuevo en unos minutos.',
  'OpenAI API key not found{{more}}': 'Clave API de OpenAI no configurada',
  'Insufficient {{kind}} data for {{analysis}}': 'Todavía no hay ventas suficientes para este análisis',
  'Insufficient data to generate {{analysis}} for this product':
    'La IA no dijo nada de este producto. Inténtalo más tarde.',

  // Sales
  'Insufficient stock for {{name}}. Available quantity: {{count}}':
    'No hay suficiente de {{name}}. Cantidad disponible: {{count}}',
  'Presentation "{{name}}" only allows whole quantities': '{{name}} solo se vende en cantidades enteras',
  'Quantity for "{{name}}" must use increments of {{step}}': '{{name}} se vende de {{step}} en {{step}}',
  'Product not found: {{id}}': 'Un producto de la cuenta ya no está en el catálogo',
  'Presentation not found for product: {{id}}': 'Una presentación de la cuenta ya no está en el catálogo',
  'Client not found: {{name}}': '{{name}} ya no está entre los clientes. Elige otro.',
  'Payment method not found: {{id}}': 'Un método de pago ya no existe',
  'At least one sale item is required': 'La venta no tiene productos',
  'Unit price must be 0 or greater for all sale items': 'Un precio no puede ser menor que cero',
  'At least one payment is required': 'Falta el pago',
  'Payment information is required': 'Falta el pago',
  'Payment amount must be greater than 0': 'El pago debe ser mayor que cero',
  'Payment amount is too large': 'El pago es demasiado grande',
  'Payments total must match sale total': 'Los pagos no suman el total de la venta',
  'Sale total must match its lines, discount and tax':
    'El total no corresponde a los productos, el descuento y el impuesto',
  'Cannot delete a completed and paid sale': 'Una venta pagada no se elimina: anúlala',
  'Cannot delete a sale whose money a closed register has counted':
    'Una caja cerrada ya contó dinero de esta venta: anúlala en vez de eliminarla',
  'Cannot update a cancelled sale': 'Una venta anulada ya no se puede cambiar',
  'POS sale is already cancelled': 'La venta ya estaba anulada',
  'Only administrators can cancel POS sales': 'Solo un administrador puede anular ventas',
  'Only administrators can change the date, the debtor or the received money of a sale':
    'Solo un administrador puede cambiar la fecha, el deudor o el dinero recibido de una venta',
  'Location with ID {{id}} does not exist or does not belong to company {{company}}':
    'La ubicación ya no existe',

  // Scales and pictures
  'Only the company that runs this server can read its scales':
    'Solo la empresa dueña del servidor puede leer sus balanzas',
  'Weight connector is inactive': 'La balanza está desactivada',
  'A parser regex is required when parser mode is regex': 'Falta el patrón con el que se lee el peso',
  'Parser regex takes too long': 'El patrón tarda demasiado en encontrar el peso',
  'Socket timed out after {{time}}ms': 'La balanza no respondió a tiempo',
  'connect E{{reason}}':
    'No pudimos llegar a la balanza. Revisa la dirección, el puerto y que esté encendida.',
  'getaddrinfo {{reason}}':
    'No pudimos llegar a la balanza. Revisa la dirección, el puerto y que esté encendida.',
  'read E{{reason}}': 'La balanza cortó la conexión',
  'Serial support is not installed in this runtime. {{more}}': 'Este servidor no puede leer puertos seriales',
  'No numeric weight value was found in the device response': 'La balanza respondió, pero sin un peso',
  'Invalid file type. Only JPG, PNG, GIF, WEBP, and SVG images are allowed.':
    'Solo se aceptan imágenes JPG, PNG, GIF, WEBP y SVG',
  'Invalid file type. Only image uploads are allowed.': 'Solo se aceptan imágenes JPG, PNG, GIF, WEBP y SVG',
  'File too large. Maximum size is 5MB.': 'La imagen es demasiado grande: puede tener hasta 5 MB',
  'No file uploaded. Please select an image file.': 'Elige una imagen',
  'Upload error: {{reason}}': 'No pudimos recibir la imagen',

  // Electronic invoices
  'Error remoto DIAN ({{status}})':
    'El servicio de facturación electrónica respondió con el error {{status}}. Intenta de nuevo en unos minutos.',

  // Checklists
  'Field {{position}} must have a label': 'La pregunta {{position}} no tiene texto',
  'Field {{name}} has an invalid type': 'Elige de qué tipo es la pregunta {{name}}',
  'Field {{name}} requires at least one option': 'La pregunta {{name}} necesita al menos una opción',
  'At least one checklist field is required': 'La lista de chequeo necesita al menos una pregunta',
  'A checklist that somebody has filled in cannot be deleted':
    'Alguien ya respondió esta lista de chequeo y no se puede eliminar. Archívala.',
  'Checklist answers cannot be read': 'No pudimos leer las respuestas',

  '{{column}} is too large': 'El número es demasiado grande',
  '{{column}} is too long': 'Uno de los textos es demasiado largo',
  'Validation failed: {{column}} must have between {{least}} and {{most}} characters':
    'Uno de los textos debe tener entre {{least}} y {{most}} caracteres',
  'Validation failed: {{reason}}': 'Revisa los datos: hay un valor que no se puede guardar',
  'Duplicate entry': 'Ya existe un registro igual',
  'No valid fields to update': 'No hay nada que cambiar',
  '{{what}} not found{{more}}': 'Ya no existe: quizás alguien lo eliminó',
  '{{what}} required{{more}}': 'Falta un dato obligatorio',
  '{{what}} is invalid': 'Uno de los datos no es válido',
  'Invalid {{what}}': 'Uno de los datos no es válido',
  '{{what}} must {{rule}}': 'Uno de los datos no es válido',
};
