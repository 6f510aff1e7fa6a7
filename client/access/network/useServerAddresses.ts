import { useQuery } from '@tanstack/react-query';
import { requestPublicly } from '../../shell/session/api.ts';

/** The addresses under which other devices reach this server, the main one also as a QR code. */
export const useServerAddresses = (width: number) =>
  useQuery({
    queryKey: ['/network/workspace', width],
    queryFn: async () => {
      const { data } = await requestPublicly<{ primary_url: string; urls: string[] }>('/network/workspace');
      const { toDataURL } = await import('qrcode');
      return { ...data, picture: await toDataURL(data.primary_url, { width }) };
    },
    retry: 1,
  });
