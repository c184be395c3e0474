import { requireOptionalNativeModule } from 'expo';

// Files on their way to the device. Which bytes to ask for, where they belong and what to try again is the caller's.

export type TransferRequest = {
  /** Never used twice. */
  id: string;
  url: string;
  headers: Readonly<Record<string, string>>;
};

export type TransferEvents = {
  /** The answer begins. It waits until `save` says where it goes. */
  answered: (it: { id: string; status: number; headers: Record<string, string> }) => void;
  /** Once a second: how much of this answer is stored. */
  progress: (it: { id: string; bytes: number }) => void;
  /** All of the answer is stored. */
  saved: (it: { id: string; bytes: number }) => void;
  failed: (it: { id: string; message: string }) => void;
  /** In the system's notice the user doesn't want this one any more: the id that the notice gave. */
  unwanted: (it: { id: string }) => void;
};

export type TransferNotice = {
  title: string;
  text: string;
  /** From 0 to 1. */
  progress: number | null;
  /** At most three buttons. */
  buttons: { id: string; label: string }[];
};

export type Transfers = {
  open(request: TransferRequest): void;
  /** Into this file below the documents folder, from that byte on; what lay behind it is cut off. */
  save(id: string, path: string, at: number): void;
  /** What is stored stays. No other event comes, and the file is free when it has ended. */
  close(id: string): Promise<void>;
  /**
   * While there is a notice, Android lets the app go on when it isn't on the screen. The first one must come while it is:
   * from Android 14 on nothing can begin later.
   */
  setNotice(notice: TransferNotice | null): void;
  addListener<Name extends keyof TransferEvents>(
    name: Name,
    listener: TransferEvents[Name],
  ): { remove(): void };
};

/** Null in a build without it: nothing can be downloaded then. */
export const transfers: Transfers | null = requireOptionalNativeModule<Transfers>('QuorvaneTransfers');
