/**
 * Holds the instructions for reading invoices with the language model. The system prompts differ
 * for text and pictures, while SCHEMA_PROMPT goes with both and shows the wanted JSON by a
 * template.
 */
export const TEXT_SYSTEM_PROMPT = 'Eres un extractor de facturas colombianas. Devuelve solo JSON valido.';
export const IMAGE_SYSTEM_PROMPT =
  'Eres un extractor OCR de facturas colombianas. Devuelve solo JSON valido.';

const PARTY = { name: '', identification_number: '', email: '', phone: '' };
/**
 * These keys are the ones normalizePayload looks for, so a key renamed here has to be renamed
 * there too. The values show the type or format expected.
 */
const TEMPLATE = {
  supplier: PARTY,
  customer: PARTY,
  invoice: { number: '', prefix: '', issue_date: 'YYYY-MM-DD', currency: 'COP' },
  items: [{ sku: '', name: '', description: '', quantity: 1, unit_price: 0, total: 0, tax_rate: 0 }],
  totals: { subtotal: 0, tax: 0, total: 0 },
  payment: { method: '', due_date: '' },
  confidence: 0,
  warnings: [],
};

/**
 * The rules match the conversion that follows: a tax_rate of 0 yields no tax entry for the item,
 * and a quantity of 1 is also its fallback.
 */
export const SCHEMA_PROMPT = `Extrae los datos de una factura para crear una factura electronica en Vantiro.

Devuelve solo JSON valido con esta forma:
${JSON.stringify(TEMPLATE)}

Reglas:
- No inventes productos. Si una linea no es un producto o servicio, omitela.
- Escribe los valores como numeros, sin simbolos ni separadores.
- Si no se ve la cantidad, usa 1.
- Si el IVA o INC aparece por linea, ponlo en tax_rate. Si solo hay un total de impuestos, deja tax_rate en 0.
- Escribe las fechas como YYYY-MM-DD cuando sea posible.
- confidence va de 0 a 1.`;
