import { nearby } from '@/together/controllers';
import { controlSetting, SERVER_CONTROLS_TEXT } from '@/together/labels';
import type { Row, Section } from './content';
import type { Facts } from './facts';

const FOR_ALL = 'Everyone can pick what plays, play, pause, seek and change the speed.';
const TILL_NEARBY = ' For “Only I control”';

/** Who controls what plays. Only a host can change it. */
export function controlRows({ st, env }: Facts): Row[] {
  const setting = controlSetting(st);
  if (!setting) return [];
  const own = { key: 'only', icon: 'lock.fill', title: 'Only I control' } as const;
  switch (setting.kind) {
    case 'server': {
      // Where there is nowhere to move to, nothing is said of it.
      const detail = env.nearbyOn ? SERVER_CONTROLS_TEXT : SERVER_CONTROLS_TEXT.split(TILL_NEARBY)[0];
      return [{ ...own, detail, toggle: { isOn: false } }];
    }
    case 'switch': {
      const { onlyHost: isOn } = setting;
      const set = (on: boolean) => void nearby().setOnlyHostControls(on);
      const detail = isOn ? 'Guests watch; you pick, play, pause and seek.' : FOR_ALL;
      return [{ ...own, detail, toggle: { isOn, set } }];
    }
    case 'shown':
      return [
        setting.onlyHost
          ? { ...own, title: 'Only the host controls', detail: 'The host picks, plays, pauses and seeks.' }
          : { ...own, icon: 'person.2.fill', title: 'Everyone controls', detail: FOR_ALL },
      ];
  }
}

/** For those who have nothing else to set. */
export const controlsSection = (facts: Facts): Section => ({
  key: 'controls',
  title: 'Controls',
  footer: facts.st.notice,
  rows: controlRows(facts),
});
