import { onDemand } from './onDemand';

export const LiveTvRoute = onDemand((parts) => parts.LiveTvScreen);
export const ProviderRoute = onDemand((parts) => parts.ProviderScreen);
export const ProvidersRoute = onDemand((parts) => parts.ProvidersScreen);
