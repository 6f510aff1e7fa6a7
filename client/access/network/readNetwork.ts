import { requestPublicly } from '../../shell/session/api.ts';

/** Where other devices find this server, also as a picture that they can scan. */
export async function readNetwork(width: number) {
  const { data } = await requestPublicly<{ primary_url: string; urls: string[] }>('/network/workspace');
  const { toDataURL } = await import('qrcode');
  return { ...data, picture: await toDataURL(data.primary_url, { width }) };
}
