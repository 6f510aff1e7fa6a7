import type { Request } from 'express';
import { HttpError } from '../lib/errors.ts';
import {
  bulkUpdateSettings,
  getSetting,
  getSettingsByCompany,
  requireSetting,
  saveSetting,
  shownSetting,
} from '../services/settingsService.ts';
import { SETTINGS_KEYS } from '../utils/constants.ts';
import { leadingInteger } from '../utils/pagination.ts';
import { answer } from './answer.ts';

/** Before anybody signs in, the client shows the name and the logo of the first company. */
const FIRST_COMPANY = 1;

export const SettingsController = {
  getOrganizationLogo: answer(
    async ({ query }) => {
      const companyId = readCompanyId(query.company_id || FIRST_COMPANY);
      const name = await getSetting(companyId, 'organization_name');
      const logo = await getSetting(companyId, 'logo_url');
      return {
        message: 'Organization logo retrieved successfully',
        data: {
          organization_name: name?.setting_value || 'Organization',
          logo_url: logo?.setting_value || null,
        },
      };
    },
    {
      log: 'Get organization logo error:',
      message: 'Internal server error while retrieving organization logo',
    },
  ),

  getSettings: answer(
    async request => {
      const { company_id } = request.query;
      if (!company_id) throw new HttpError(400, 'Company ID is required');
      const settings = await getSettingsByCompany(requireOwnCompany(request, company_id));
      return {
        message: 'Settings retrieved successfully',
        data: { settings: settings.map(shownSetting), keys: SETTINGS_KEYS },
      };
    },
    { log: 'Get settings error:', message: 'Internal server error while retrieving settings' },
  ),

  getSetting: answer(
    async request => {
      const { company_id, setting_key } = request.params;
      const setting = await requireSetting(requireOwnCompany(request, company_id), String(setting_key));
      return { message: 'Setting retrieved successfully', data: shownSetting(setting) };
    },
    { log: 'Get setting error:', message: 'Internal server error while retrieving setting' },
  ),

  createSetting: answer(
    async request => {
      const { company_id, setting_key, setting_value } = request.body;
      const companyId = requireOwnCompany(request, company_id);
      if (!setting_key) throw new HttpError(400, 'Setting key is required');
      const isNew = !(await getSetting(companyId, setting_key));
      const setting = await saveSetting(companyId, setting_key, setting_value);
      return {
        status: isNew ? 201 : 200,
        message: 'Setting saved successfully',
        data: shownSetting(setting),
      };
    },
    { log: 'Create setting error:', message: 'Internal server error while saving setting' },
  ),

  updateSetting: answer(
    async request => {
      const { company_id, setting_key } = request.params;
      const companyId = requireOwnCompany(request, company_id);
      const setting = await saveSetting(companyId, String(setting_key), request.body.setting_value);
      return { message: 'Setting saved successfully', data: shownSetting(setting) };
    },
    { log: 'Update setting error:', message: 'Internal server error while saving setting' },
  ),

  bulkUpdateSettings: answer(
    async request => {
      const companyId = requireOwnCompany(request, request.params.company_id);
      const { settings: entries } = request.body;
      const settings = await bulkUpdateSettings(companyId, Array.isArray(entries) ? entries : []);
      return { message: 'Settings saved successfully', data: settings.map(shownSetting) };
    },
    { log: 'Bulk update settings error:', message: 'Internal server error while saving settings' },
  ),
};

function readCompanyId(value: unknown): number {
  const companyId = leadingInteger(value) ?? 0;
  if (companyId > 0) return companyId;
  throw new HttpError(400, 'Invalid company ID');
}

/** These requests name their company, and may name no other than the user's own. */
function requireOwnCompany({ user }: Request, value: unknown): number {
  const companyId = readCompanyId(value);
  if (companyId !== user.company_id) throw new HttpError(403, 'Forbidden');
  return companyId;
}
