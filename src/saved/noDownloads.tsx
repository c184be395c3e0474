import { isTV } from '@/theme/flags';
import { EmptyState } from '@/ui/states';

/** In the place of downloads, where there can be none. `what`: what they would be. */
export const NoDownloads = ({ what }: { what: string }) => (
  <EmptyState
    icon="arrow.down.circle"
    title={isTV ? 'Downloads are not on TV' : 'Downloads are not on the web'}
    message={`Use the app on an Android phone or tablet to keep ${what} on the device.`}
  />
);
