import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import type { Company } from '../../server/model/access/company.ts';
import { withQuery } from '../shell/records/lists.ts';
import type { Row } from '../shell/records/served.ts';
import { requestPublicly } from '../shell/session/api.ts';
import { needsServerReadinessCheck } from '../shell/start/device.ts';
import { readStored, store } from '../shell/storage.ts';

/** A company that somebody can sign in to. */
export type LoginCompany = Pick<
  Row<typeof Company>,
  'company_id' | 'name' | 'email' | 'logo_url' | 'is_active'
>;

const CACHE = 'vantiro.loginCompanies.v1';
const LOGIN_COMPANIES_CACHE_LIMIT = 50;

const textOrNull = (value: unknown) => (typeof value === 'string' && value.trim()) || null;

/** What the device remembers may come from an earlier version, so nothing of it is taken on trust. */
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
    const stored = JSON.parse(readStored(CACHE) ?? '[]');
    return normalizeLoginCompanies(Array.isArray(stored) ? stored : stored.companies);
  } catch {
    store(CACHE, null);
    return [];
  }
}

export function cacheLoginCompanies(list: unknown) {
  const companies = normalizeLoginCompanies(list);
  store(CACHE, companies.length > 0 ? JSON.stringify({ savedAt: Date.now(), companies }) : null);
}

const PATH = '/auth/login-companies';

/** The companies of the server, or the first of very many; until it answers, those that the device remembers. */
export function useLoginCompanies() {
  const [remembered] = useState(getCachedLoginCompanies);
  const query = useQuery({
    queryKey: [PATH],
    queryFn: async () => {
      const { data, pagination } = await requestPublicly<LoginCompany[]>(PATH);
      cacheLoginCompanies(data);
      return { companies: data, hasMore: (pagination?.totalItems ?? 0) > data.length };
    },
    enabled: needsServerReadinessCheck(),
    // A server that is still starting is asked again and again.
    retry: 4,
    retryDelay: count => Math.min(2500, 700 * (count + 1)),
    refetchInterval: ({ state }) => (state.status === 'error' ? 1800 : false),
    refetchIntervalInBackground: true,
  });
  return {
    companies: query.data?.companies ?? remembered,
    /** Whether the server has others, which can be searched. */
    hasMore: query.data?.hasMore ?? false,
    isConfirmed: query.isSuccess,
    // Each new question forgets the error of the last one.
    hasFailed: query.errorUpdateCount > 0,
    isRemembered: remembered.length > 0,
  };
}

/** The companies with the text in their name or e-mail, wherever in the list they stand. */
export const useFoundCompanies = (search: string) =>
  useQuery({
    queryKey: [PATH, search],
    queryFn: async () => (await requestPublicly<LoginCompany[]>(withQuery(PATH, { search }))).data,
    enabled: search !== '',
    // Without an answer nobody can tell that there is no such company.
    retry: true,
  });
