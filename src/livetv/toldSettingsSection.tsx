import { useProviders } from '@/iptv/hooks';
import { LiveTvSection } from './settingsSection';

export const ToldLiveTvSection = () => <LiveTvSection providers={useProviders().length} />;
