import { useLocalSearchParams, usePathname } from 'expo-router';

type Params = Record<string, string | undefined>;

/** Links come from anywhere. An id like "constructor" would be found in every record: "-" names nothing. */
const harmless = (value: string | undefined) =>
  value !== undefined && value in Object.prototype ? '-' : value;

/** An address can name a parameter several times: the first counts. */
const texts = (params: Record<string, string | string[] | undefined>): Params =>
  Object.fromEntries(
    Object.entries(params).map(([name, value]) => [name, harmless(Array.isArray(value) ? value[0] : value)]),
  );

/** What the address of this page says. */
export const usePageParams = <T extends Params>(): T => texts(useLocalSearchParams()) as T;

/** The item whose page is on the screen. By its path: the parameters of Home keep the id of a page that a link opened. */
export const useOpenItemId = (): string | undefined => /\/item\/([^/]+)$/.exec(usePathname())?.[1];
