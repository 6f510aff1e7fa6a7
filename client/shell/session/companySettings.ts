import { useQuery } from '@tanstack/react-query';
import { request } from './api.ts';
import { usePermissions } from './permissions.ts';
import { useSession } from './session.ts';

interface CompanySettings {
  name?: string;
  logo_url?: string | null;
  currency?: string | null;
  date_format?: string | null;
  timezone?: string | null;
}

/** How the company of the signed-in user writes money and dates. Who may not read it works with the user's record. */
export function useSettings() {
  const { hasPermission } = usePermissions();
  const company = useSession()?.user.company;
  const { data } = useQuery({
    queryKey: ['companies', 'current'],
    queryFn: async () => (await request<CompanySettings>('/companies/current')).data,
    enabled: hasPermission('company', 'read'),
    staleTime: 300_000,
  });
  const settings: CompanySettings = data ?? company ?? {};
  return {
    name: settings.name,
    logo: settings.logo_url,
    currency: settings.currency || 'COP',
    dateFormat: settings.date_format || 'DD/MM/YYYY',
    timezone: settings.timezone || 'America/Bogota',
  };
}
