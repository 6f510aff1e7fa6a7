/*
 * Assembles the Spanish prompt that asks a language model to extract company and invoicing data
 * from documents. The answer template is built once, when the module loads, by running the pattern
 * extraction on no documents, so its keys follow what the patterns return. buildPrompt then joins
 * template, rules, pattern results and document texts, in that order.
 */
import { type DianPatternData, extractDianPatternData } from './dianPatterns.ts';

/**
 * The name only labels the text in the prompt. The text is inserted whole, so its length adds
 * directly to the prompt.
 */
export interface DocumentText {
  name: string;
  text: string;
}

export const SYSTEM_PROMPT =
  'Eres un extractor de datos para facturacion electronica DIAN en Colombia. Devuelve solo JSON valido.';

/**
 * JSON template for the model's answer: all values that the patterns search, and those that only the model can find.
 */
const TEMPLATE = {
  ...extractDianPatternData([]),
  company: {
    name: '',
    type_document_identification_id: '31',
    identification_number: '',
    dv: '',
    country: '46',
    address: '',
    type_organization_id: '',
    type_regime_id: '',
    type_liability: '',
    industry_classification_code_id: [],
    municipality: '',
    municipality_code: '',
    phone: '',
    email: '',
    merchant_registration: '',
    type_environment_id: '2',
  },
  industry: { code: '', name: '' },
  confidence: { company: 0, software: 0, resolution: 0 },
};

/**
 * These rules mention template keys literally, so a key renamed in TEMPLATE must be renamed here
 * too. The defaults "31" and "2" also appear in both places.
 */
const RULES = `- No inventes datos. Si un valor no aparece, deja texto vacio o arreglo vacio.
- Para el RUT, pon el NIT sin digito de verificacion en identification_number y el digito en dv.
- Para un NIT, type_document_identification_id es "31".
- type_environment_id es "2", salvo que el documento diga produccion.
- Escribe las fechas como YYYY-MM-DD cuando sea posible.
- type_liability lleva los codigos del RUT separados por punto y coma, por ejemplo "O-13; O-15".
- industry_classification_code_id es un arreglo de codigos CIIU.
- Los valores de DATOS DETECTADOS POR PATRONES vienen de expresiones regulares sobre el PDF: respetalos.
- En documentos de set de pruebas DIAN, el TestSetId va en software.test_set_id.
- La seccion "Informacion del software" trae Identificacion, Nombre, Clave tecnica y Pin.
- La seccion "Rango de numeracion asignado" trae Prefijo, Numero Resolucion, Rango desde/hasta y Fecha desde/hasta.`;

/**
 * Numbers documents from 1: a first document named "rut.pdf" gets the heading "--- Documento 1:
 * rut.pdf ---". With an empty list, the DOCUMENTOS section stays empty.
 */
export function buildPrompt(documents: DocumentText[], patternData: DianPatternData): string {
  const texts = documents.map(({ name, text }, index) => `--- Documento ${index + 1}: ${name} ---\n${text}`);
  return `Extrae informacion para autollenar Vantiro desde estos documentos colombianos.

Responde solamente JSON valido con esta forma:
${JSON.stringify(TEMPLATE)}

Reglas:
${RULES}

DATOS DETECTADOS POR PATRONES:
${JSON.stringify(patternData, null, 2)}

DOCUMENTOS:
${texts.join('\n\n')}`;
}
