import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import type { Company } from '../../server/model/access/company.ts';
import type { Row } from '../shell/records/apiTypes.ts';
import { withQuery } from '../shell/records/lists.ts';
import { requestPublicly } from '../shell/session/api.ts';
import { needsServerReadinessCheck } from '../shell/start/device.ts';
import { readStored, store } from '../shell/storage.ts';

/** A company in the selection before sign-in. */
export type LoginCompany = Pick<
  Row<typeof Company>,
  'company_id' | 'name' | 'email' | 'logo_url' | 'is_active'
>;

const CACHE_KEY = 'vantiro.loginCompanies.v1';
const LOGIN_COMPANIES_CACHE_LIMIT = 50;

const textOrNull = (value: unknown) => (typeof value === 'string' && value.trim()) || null;

/** Validates a list of companies: an earlier version may have written the cache in another form. */
function normalizeLoginCompanies(list: unknown): LoginCompany[] {
  const companies = new Map<number, LoginCompany>();
  for (const entry of Array.isArray(list) ? list : []) {
    const company_id = Number(entry?.company_id);
    const name = textOrNull(entry?.name);
    if (!(company_id > 0) || !Number.isFinite(company_id) || !name) continue;
    companies.set(company_id, {
      company_id,
      name,
      email: textOrNull(entry.email),
      logo_url: textOrNull(entry.logo_url),
      is_active: entry.is_active !== false,
    });
  }
  return [...companies.values()].slice(0, LOGIN_COMPANIES_CACHE_LIMIT);
}

export function getCachedLoginCompanies(): LoginCompany[] {
  try {
    const stored = JSON.parse(readStored(CACHE_KEY) ?? '[]');
    return normalizeLoginCompanies(Array.isArray(stored) ? stored : stored.companies);
  } catch {
    store(CACHE_KEY, null);
    return [];
  }
}

export function cacheLoginCompanies(list: unknown) {
  const companies = normalizeLoginCompanies(list);
  store(CACHE_KEY, companies.length > 0 ? JSON.stringify({ savedAt: Date.now(), companies }) : null);
}

const PATH = '/auth/login-companies';

/** The companies of the server, or the first of very many. Until it responds, those in the cache. */
export function useLoginCompanies() {
  const [cached] = useState(getCachedLoginCompanies);
  const query = useQuery({
    queryKey: [PATH],
    queryFn: async () => {
      const { data, pagination } = await requestPublicly<LoginCompany[]>(PATH);
      cacheLoginCompanies(data);
      return { companies: data, hasMore: (pagination?.totalItems ?? 0) > data.length };
    },
    enabled: needsServerReadinessCheck(),
    // Keeps asking, because the server may still be starting.
    retry: 4,
    retryDelay: count => Math.min(2500, 700 * (count + 1)),
    refetchInterval: ({ state }) => (state.status === 'error' ? 1800 : false),
    refetchIntervalInBackground: true,
  });
  return {
    companies: query.data?.companies ?? cached,
    /** True if the server has more companies, which can be searched. */
    hasMore: query.data?.hasMore ?? false,
    isConfirmed: query.isSuccess,
    // Counts errors, because each new attempt clears the last one.
    hasFailed: query.errorUpdateCount > 0,
    isRemembered: cached.length > 0,
  };
}

/** Searches all companies of the server by name or e-mail. */
export const useCompanySearch = (search: string) =>
  useQuery({
    queryKey: [PATH, search],
    queryFn: async () => (await requestPublicly<LoginCompany[]>(withQuery(PATH, { search }))).data,
    enabled: search !== '',
    // Retries without limit: a failed search must not look like one without results.
    retry: true,
  });
