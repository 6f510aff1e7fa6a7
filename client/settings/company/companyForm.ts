/*
 * Holds what the company form needs besides its interface: the row type, the conversion to form
 * values, the offered choices and the logo upload.
 */
import type { Company as CompanyModel } from '../../../server/model/access/company.ts';
import type { Row } from '../../shell/records/apiTypes.ts';
import { request } from '../../shell/session/api.ts';

export type Company = Row<typeof CompanyModel>;

/**
 * Turns a row into values without nulls for the inputs. Text uses ??, so only null or undefined
 * becomes empty; the three choices use ||, so an empty string also takes the default, as "" does
 * for currency with "COP".
 */
export const valuesOf = (company: Company) => ({
  name: company.name,
  email: company.email ?? '',
  phone: company.phone ?? '',
  address: company.address ?? '',
  currency: company.currency || 'COP',
  date_format: company.date_format || 'DD/MM/YYYY',
  timezone: company.timezone || 'America/Bogota',
});

export const COMPANY_OPTIONS = {
  currency: ['COP', 'USD', 'EUR', 'MXN', 'PEN', 'BRL', 'CLP', 'ARS', 'GBP', 'CAD'],
  /** Formats that the client can display. */
  date_format: ['DD/MM/YYYY', 'DD-MM-YYYY', 'MM/DD/YYYY', 'YYYY-MM-DD', 'DD MMMM YYYY', 'MMMM DD, YYYY'],
  timezone: [
    'America/Bogota',
    'America/Lima',
    'America/Guayaquil',
    'America/Panama',
    'America/Caracas',
    'America/Mexico_City',
    'America/New_York',
    'America/Santiago',
    'America/Sao_Paulo',
    'America/Argentina/Buenos_Aires',
    'Europe/Madrid',
    'UTC',
  ],
};

/** Uploads a picture and returns its path. */
export async function uploadLogo(picture: File): Promise<string> {
  const body = new FormData();
  body.append('alt_text', 'Company Logo');
  body.append('logo', picture);
  const { data } = await request<{ file_url: string }>('/files', { method: 'POST', body });
  // The server's file_url is relative to the uploads folder: "a.png" becomes "/uploads/a.png".
  return `/uploads/${data.file_url}`;
}
