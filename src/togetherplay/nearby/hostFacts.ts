import { useSessionStore } from '@/accounts/session';
import { onNetworkChange, readNetwork } from '@/platform/network';
import { encodeAdvert, roomAdvert } from '@/together/advert';
import { clip } from '@/together/clip';
import { JOIN_VERSION, joinLink, pickCodeAddress, shortCode, shortSession } from '@/together/joinCode';
import type { JoinCode } from '@/together/records';
import { togetherState } from '@/together/store';
import { hostPath, streamingFromHost, streamWarning } from '@/together/streamBudget';
import { ONLY_BY_CODE, visibleTo } from '@/together/visibleTo';
import type { Member, SharedItem } from '@/together/wire';
import { toastWarning } from '@/ui/toast';
import { type Common, displayName, publish, roomProof } from './common';

/** What the others find of a room, in the form that networks carry. */
export function advertOf({ session, native }: Common, item: SharedItem | null): Record<string, string> {
  if (!session) throw new Error('There is no room.');
  const { id: sessionId, key, epoch, kind, title } = session;
  const serverId = item?.serverId ?? useSessionStore.getState().session?.serverId ?? null;
  const itemId = item?.id ?? null;
  const proof = roomProof(key, native.service(), epoch);
  return encodeAdvert(
    roomAdvert({ sessionId, hostName: displayName(), itemId, title, serverId, kind, epoch, proof }),
  );
}

/** How others can come in, and how many of them this device can serve. */
export class HostFacts {
  private warned: string | null = null;
  private isOver = false;
  private readonly unlisten = onNetworkChange(() => void this.refresh());

  constructor(
    private readonly common: Common,
    private readonly codeKey: string,
  ) {}

  /** To be called when something has changed that the system tells nobody. */
  async refresh(): Promise<void> {
    publish({ joinCode: this.code() });
    const ssid = (await readNetwork().catch(() => null))?.ssid ?? null;
    if (this.isOver) return;
    const { findable, ble, hotspot } = togetherState();
    const kinds = this.common.native.addresses().map(({ kind }) => kind);
    const network = {
      kind: kinds.includes('wifi') ? 'wifi' : kinds.includes('ethernet') ? 'ethernet' : null,
      ssid,
    } as const;
    publish({ visibleTo: findable === 'code' ? [ONLY_BY_CODE] : visibleTo({ network, ble, hotspot }) });
  }

  private code(): JoinCode | null {
    const { native, session } = this.common;
    const addrs = pickCodeAddress(native.addresses()).map(({ address }) => address);
    if (!session || !addrs.length) return null;
    const payload = {
      v: JOIN_VERSION,
      addrs,
      port: native.port(),
      session: shortSession(session.id),
      key: this.codeKey,
      name: clip(displayName()),
    } as const;
    return { link: joinLink(payload), short: shortCode(payload) };
  }

  /** `mbps`: of the file that guests may stream; undefined where there is none. */
  warn(members: readonly Member[], mbps: number | null | undefined): void {
    const path = hostPath(this.common.native.addresses(), togetherState().hotspot !== null);
    const streaming = mbps === undefined ? 0 : streamingFromHost(members);
    const warning = streamWarning({ path, mbps: mbps ?? null, streaming });
    publish({ streamWarning: warning });
    const text = warning?.tone === 'warning' ? warning.text : null;
    if (text && text !== this.warned) toastWarning(text);
    this.warned = text;
  }

  /** What is asked for still tells nothing any more. */
  close(): void {
    this.unlisten();
    this.isOver = true;
  }
}
