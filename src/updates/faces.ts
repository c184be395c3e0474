import { services } from '@/registry/faces';
import { startOtaChecks, startUpdateChecks } from './port';

services.register({ id: 'updates', order: 20, signedIn: false, start: startUpdateChecks });
services.register({ id: 'ota', order: 21, signedIn: false, start: startOtaChecks });
