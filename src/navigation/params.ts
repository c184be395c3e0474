import { useGlobalSearchParams, useLocalSearchParams } from 'expo-router';

type Params = Record<string, string | undefined>;

/** An address can name a parameter several times: the first counts. */
const texts = (params: Record<string, string | string[] | undefined>): Params =>
  Object.fromEntries(
    Object.entries(params).map(([name, value]) => [name, Array.isArray(value) ? value[0] : value]),
  );

/** What the address of this page says. */
export const usePageParams = <T extends Params>(): T => texts(useLocalSearchParams()) as T;

/** What the address of the page on the screen says. */
export const useOpenPageParams = <T extends Params>(): T => texts(useGlobalSearchParams()) as T;
