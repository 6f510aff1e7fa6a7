import type { Request } from 'express';
import { HttpError } from '../../lib/errors.ts';
import {
  deleteCompany,
  getCompany,
  listCompanies,
  readProfile,
  setCompanyActiveState,
  updateCompany,
} from '../../services/access/companyService.ts';
import { ActivityTrack } from '../../services/activityService.ts';
import { readKey } from '../../utils/input.ts';
import { answer, requireCompany } from '../answer.ts';

/** Nobody reads or changes the profile of another company. */
function requireOwnCompany({ params, user }: Request): number {
  const companyId = readKey(params.id);
  if (companyId && companyId === user.company_id) return companyId;
  throw new HttpError(404, 'Company not found');
}

export const CompanyController = {
  getCurrentCompany: answer(
    async request => ({
      message: 'Company retrieved successfully',
      data: await getCompany(requireCompany(request)),
    }),
    { log: 'Get current company error:', message: 'Internal server error while retrieving company' },
  ),

  getCompanyById: answer(
    async request => {
      const company = await getCompany(requireOwnCompany(request));
      await ActivityTrack.viewed('company', company.company_id, { userId: request.user.user_id });
      return { message: 'Company retrieved successfully', data: company };
    },
    { log: 'Get company by ID error:', message: 'Internal server error while retrieving company' },
  ),

  updateCompany: answer(
    async request => {
      const profile = readProfile(request.body);
      const company = await updateCompany(requireOwnCompany(request), profile);
      const details = { userId: request.user.user_id, description: profile };
      await ActivityTrack.updated('company', company.company_id, details);
      return { message: 'Company updated successfully', data: company };
    },
    { log: 'Update company error:', message: 'Internal server error while updating company' },
  ),

  listCompanies: answer(
    async ({ user }) => ({
      message: 'Companies retrieved successfully',
      data: await listCompanies(user),
    }),
    { log: 'List companies error:', message: 'Internal server error while retrieving companies' },
  ),

  setCompanyActiveState: (isActive: boolean) =>
    answer(
      async ({ params, user }) => ({
        message: `Company ${isActive ? 'reactivated' : 'deactivated'} successfully`,
        data: await setCompanyActiveState(params.id, isActive, user),
      }),
      {
        log: 'Set company active state error:',
        message: 'Internal server error while updating company state',
      },
    ),

  deleteCompany: answer(
    async ({ params, user }) => ({
      message: 'Company deleted successfully',
      data: await deleteCompany(params.id, user),
    }),
    { log: 'Delete company error:', message: 'Internal server error while deleting company' },
  ),
};
