import { administrator } from './authorization';
import { answer, done } from './request';
import type { Routes } from './routes';
import type { ServerState } from './state';

const VERSION = '10.11.11';

export const publicSystemRoutes = (routes: Routes, state: ServerState, address: () => string) => {
  const info = () => ({
    LocalAddress: address(),
    ServerName: state.options.name,
    Version: VERSION,
    ProductName: 'Jellyfin Server',
    OperatingSystem: '',
    Id: state.id,
    StartupWizardCompleted: true,
  });
  routes.get('/System/Info/Public', (c) => answer(c, info()));
  routes.get('/System/Ping', (c) => answer(c, 'Jellyfin Server'));
  routes.post('/System/Ping', (c) => answer(c, 'Jellyfin Server'));
  routes.get('/GetUtcTime', (c) => {
    const now = new Date(state.now()).toISOString();
    return answer(c, { RequestReceptionTime: now, ResponseTransmissionTime: now });
  });

  return (signedIn: Routes) => {
    signedIn.get('/System/Info', (c) =>
      answer(c, {
        ...info(),
        OperatingSystemDisplayName: '',
        SystemArchitecture: 'X64',
        HasPendingRestart: false,
        IsShuttingDown: false,
        HasUpdateAvailable: false,
        CanSelfRestart: true,
        WebPath: '/usr/share/jellyfin/web',
        ProgramDataPath: '/config',
        LogPath: '/config/log',
      }),
    );
    signedIn.post('/Library/Refresh', (c) => {
      administrator(c);
      return done(c);
    });
  };
};
