import axios, { type AxiosResponse } from 'axios';
import { normalizeServerUrl, sameUrl } from './addresses';
import { finalAddress } from './answers';

export const INFO_PATH = '/System/Info/Public';

/** The base URL at which these facts were found, after all redirects; null where no server has them. */
export function infoFoundAt(answer: Pick<AxiosResponse, 'request'>): string | null {
  const address = finalAddress(answer)?.replace(/[?#].*$/, '') ?? '';
  return address.toLowerCase().endsWith(INFO_PATH.toLowerCase())
    ? normalizeServerUrl(address.slice(0, -INFO_PATH.length))
    : null;
}

export type ProbeAnswer = {
  id: string | null;
  /** The address to which the server sends whoever asks here. */
  movedTo?: string;
};

/** A plain request: whoever answers learns nothing of the account. */
export async function probeSystemInfo(baseUrl: string, timeoutMs: number): Promise<ProbeAnswer> {
  const answer = await axios.get(baseUrl + INFO_PATH, { timeout: timeoutMs });
  const id = typeof answer.data?.Id === 'string' ? answer.data.Id : null;
  const found = infoFoundAt(answer);
  const isMove = found && !sameUrl(found, baseUrl) && (!/^https:/.test(baseUrl) || /^https:/.test(found));
  return isMove ? { id, movedTo: found } : { id };
}
