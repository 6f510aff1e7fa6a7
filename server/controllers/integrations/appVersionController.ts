/*
 * Reports the status of a client's app version and compares two versions. These are plain Express
 * handlers without the shared wrapper, so they build the `success` body themselves.
 */
import type { RequestHandler } from 'express';
import { compareVersions, getAppVersionStatus } from '../../services/integrations/appVersionService.ts';
import { readText } from '../../utils/input.ts';

const getStatus: RequestHandler = async ({ query }, response) => {
  const data = await getAppVersionStatus(readText(query.platform), readText(query.clientVersion));
  response.json({ success: true, data });
};

const compare: RequestHandler = ({ query }, response) => {
  // A missing version is compared as an empty text, and the response shows it that way.
  const left = readText(query.left) ?? '';
  const right = readText(query.right) ?? '';
  response.json({ success: true, data: { left, right, result: compareVersions(left, right) } });
};

export const AppVersionController = { getStatus, compare };
