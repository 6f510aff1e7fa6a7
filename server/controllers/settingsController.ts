/*
 * Answers requests to read and save the settings of a company. Each action turns the company ID of
 * the request into a number, calls the settings service and returns a plain object with a message
 * and data for `handler` to deal with. All but the logo action first pass `requireOwnCompany`, so
 * a request for another company ends before the service is called. Setting rows go through
 * `maskedSetting` before they are returned.
 */
import type { Request } from 'express';
import { HttpError } from '../lib/errors.ts';
import {
  bulkUpdateSettings,
  getSetting,
  getSettingsByCompany,
  maskedSetting,
  requireSetting,
  saveSetting,
} from '../services/settingsService.ts';
import { SETTINGS_KEYS } from '../utils/constants.ts';
import { leadingInteger } from '../utils/pagination.ts';
import { failureTexts, handler } from './handler.ts';

/** Company whose name and logo the client shows before sign-in. */
const FIRST_COMPANY = 1;

export const SettingsController = {
  getOrganizationLogo: handler(
    failureTexts('get organization logo', 'retrieving organization logo'),
    async ({ query }) => {
      // A missing or empty ID falls back to company 1. There is no comparison with a user here, so
      // the response must stay limited to the two fixed keys below.
      const companyId = readCompanyId(query.company_id || FIRST_COMPANY);
      const name = await getSetting(companyId, 'organization_name');
      const logo = await getSetting(companyId, 'logo_url');
      // `||` also replaces an empty stored text: a blank name becomes "Organization", a blank logo
      // null.
      return {
        message: 'Organization logo retrieved successfully',
        data: {
          organization_name: name?.setting_value || 'Organization',
          logo_url: logo?.setting_value || null,
        },
      };
    },
  ),

  getSettings: handler(failureTexts('get settings', 'retrieving settings'), async request => {
    const { company_id } = request.query;
    // Gives a missing ID its own message; `readCompanyId` would call it invalid.
    if (!company_id) throw new HttpError(400, 'Company ID is required');
    const settings = await getSettingsByCompany(requireOwnCompany(request, company_id));
    return {
      message: 'Settings retrieved successfully',
      data: { settings: settings.map(maskedSetting), keys: SETTINGS_KEYS },
    };
  }),

  getSetting: handler(failureTexts('get setting', 'retrieving setting'), async request => {
    const { company_id, setting_key } = request.params;
    const setting = await requireSetting(requireOwnCompany(request, company_id), String(setting_key));
    return { message: 'Setting retrieved successfully', data: maskedSetting(setting) };
  }),

  createSetting: handler(failureTexts('create setting', 'saving setting'), async request => {
    const { company_id, setting_key, setting_value } = request.body;
    const companyId = requireOwnCompany(request, company_id);
    if (!setting_key) throw new HttpError(400, 'Setting key is required');
    // Must be looked up before saving, since afterwards the setting exists in either case and the
    // status would always be 200.
    const isNew = !(await getSetting(companyId, setting_key));
    const setting = await saveSetting(companyId, setting_key, setting_value);
    return {
      status: isNew ? 201 : 200,
      message: 'Setting saved successfully',
      data: maskedSetting(setting),
    };
  }),

  updateSetting: handler(failureTexts('update setting', 'saving setting'), async request => {
    const { company_id, setting_key } = request.params;
    const companyId = requireOwnCompany(request, company_id);
    const setting = await saveSetting(companyId, String(setting_key), request.body.setting_value);
    return { message: 'Setting saved successfully', data: maskedSetting(setting) };
  }),

  bulkUpdateSettings: handler(failureTexts('bulk update settings', 'saving settings'), async request => {
    const companyId = requireOwnCompany(request, request.params.company_id);
    const { settings: entries } = request.body;
    // Anything but an array counts as an empty list, so the service always receives an array.
    const { settings, refusal } = await bulkUpdateSettings(companyId, Array.isArray(entries) ? entries : []);
    return { message: 'Settings saved successfully', data: settings.map(maskedSetting), refusal };
  }),
};

function readCompanyId(value: unknown): number {
  // Without a leading integer the ID becomes 0, which is refused with status 400 just like a
  // negative one.
  const companyId = leadingInteger(value) ?? 0;
  if (companyId > 0) return companyId;
  throw new HttpError(400, 'Invalid company ID');
}

/** The request names its company, which must be the user's own. */
function requireOwnCompany({ user }: Request, value: unknown): number {
  const companyId = readCompanyId(value);
  // The comparison is strict: with `companyId` 3, a `user.company_id` of "3" as text would be
  // refused, too.
  if (companyId !== user.company_id) throw new HttpError(403, 'Forbidden');
  return companyId;
}
