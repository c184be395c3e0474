import { systemInfo } from './admin/machine';
import { isAway } from './authorization';
import { answer } from './request';
import type { Routes } from './routes';
import type { ServerState } from './state';

const VERSION = '10.11.11';

export const publicInfo = (state: ServerState, address: string) => ({
  LocalAddress: address,
  ServerName: state.options.name,
  Version: VERSION,
  ProductName: 'Jellyfin Server',
  OperatingSystem: '',
  Id: state.id,
  StartupWizardCompleted: true,
});

export const publicSystemRoutes = (routes: Routes, state: ServerState, address: () => string) => {
  const info = () => publicInfo(state, address());
  routes.get('/System/Info/Public', (c) => answer(c, info()));
  routes.get('/System/Ping', (c) => answer(c, 'Jellyfin Server'));
  routes.post('/System/Ping', (c) => answer(c, 'Jellyfin Server'));
  routes.get('/GetUtcTime', (c) => {
    const now = new Date(state.now()).toISOString();
    return answer(c, { RequestReceptionTime: now, ResponseTransmissionTime: now });
  });

  return (signedIn: Routes) => {
    signedIn.get('/System/Endpoint', (c) => answer(c, { IsLocal: true, IsInNetwork: !isAway(c) }));
    signedIn.get('/System/Info', (c) =>
      answer(c, systemInfo({ ...info(), HasPendingRestart: state.admin.restartPending }, address())),
    );
  };
};
