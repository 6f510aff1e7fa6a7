/*
 * Serves company profiles and switches companies on or off. Reading or updating by id first
 * compares the id in the URL with the company of the user, whereas listing, state changes and
 * deletion hand the user to the service. Viewing by id and updating also record an activity, after
 * the service call has succeeded.
 */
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
import { failureTexts, handler, requireCompany } from '../handler.ts';

/** Users can only read and change the profile of their own company. */
function requireOwnCompany({ params, user }: Request): number {
  const companyId = readKey(params.id);
  // The first test keeps an empty key from matching a user without a company, as null === null
  // would be true.
  if (companyId && companyId === user.company_id) return companyId;
  // A user of company 7 who asks for 8 gets the same answer as for an unreadable id, so the
  // response does not tell whether 8 exists.
  throw new HttpError(404, 'Company not found');
}

export const CompanyController = {
  getCurrentCompany: handler(failureTexts('get current company', 'retrieving company'), async request => ({
    message: 'Company retrieved successfully',
    data: await getCompany(requireCompany(request)),
  })),

  getCompanyById: handler(failureTexts('get company by ID', 'retrieving company'), async request => {
    const company = await getCompany(requireOwnCompany(request));
    await ActivityTrack.viewed('company', company.company_id, { userId: request.user.user_id });
    return { message: 'Company retrieved successfully', data: company };
  }),

  updateCompany: handler(failureTexts('update company', 'updating company'), async request => {
    // Runs before the ownership check in the next statement, so an error thrown for the body takes
    // precedence over the 404.
    const profile = readProfile(request.body);
    const company = await updateCompany(requireOwnCompany(request), profile);
    // Records the profile as `readProfile` returned it, not the raw body.
    const details = { userId: request.user.user_id, description: profile };
    await ActivityTrack.updated('company', company.company_id, details);
    return { message: 'Company updated successfully', data: company };
  }),

  listCompanies: handler(failureTexts('list companies', 'retrieving companies'), async ({ user }) => ({
    message: 'Companies retrieved successfully',
    data: await listCompanies(user),
  })),

  // The direction is fixed when this function is called, not by the request: each returned handler
  // either reactivates or deactivates.
  setCompanyActiveState: (isActive: boolean) =>
    handler(failureTexts('set company active state', 'updating company state'), async ({ params, user }) => ({
      message: `Company ${isActive ? 'reactivated' : 'deactivated'} successfully`,
      data: await setCompanyActiveState(params.id, isActive, user),
    })),

  deleteCompany: handler(failureTexts('delete company', 'deleting company'), async ({ params, user }) => ({
    message: 'Company deleted successfully',
    data: await deleteCompany(params.id, user),
  })),
};
