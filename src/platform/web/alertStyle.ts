import { FONT } from './font';

/** The dialog's look. Sizes are in em: the dialog's own font size scales them for a TV. */
export const alertStyle = `
.alert { --bg: #fff; --text: #111114; --text2: #595963; --plain: #ebebef; --accent: #b53a17; --on: #fff;
  --danger: #be2329; --shade: rgba(0,0,0,.4); --ring: #b53a17;
  box-sizing: border-box; width: min(22em, calc(100vw - 3em)); max-height: calc(100dvh - 3em); margin: auto;
  padding: 1.5em; border: 0; border-radius: 1.4em; overflow: auto;
  background: var(--bg); color: var(--text); font: 400 16px/1.45 ${FONT};
  box-shadow: 0 1em 3em rgba(0,0,0,.4); animation: alert-in 160ms cubic-bezier(0,0,0,1); }
.alert.dark { --bg: #202026; --text: #f5f5f7; --text2: #a8a8b3; --plain: #2f2f38; --accent: #ff7a59; --on: #1a0b06;
  --danger: #ff6b6b; --shade: rgba(0,0,0,.56); --ring: #ff7a59; }
.alert.tv { font-size: max(13px, 1.45vw); --ring: #fff; }
.alert::backdrop { background: var(--shade); animation: alert-shade 160ms; }
.alert h2 { margin: 0; font-size: 1.2em; font-weight: 650; line-height: 1.3; overflow-wrap: anywhere; }
.alert p { margin: .5em 0 0; color: var(--text2); white-space: pre-line; overflow-wrap: anywhere; }
.alert div { display: flex; flex-wrap: wrap; gap: .6em; margin-top: 1.5em; }
.alert button { flex: 1 1 auto; min-height: 2.9em; padding: .5em 1.1em; border: 0; border-radius: 1.45em;
  background: var(--plain); color: var(--text); font: inherit; font-weight: 600; cursor: pointer; }
.alert button.main { background: var(--accent); color: var(--on); }
.alert button.destructive { color: var(--danger); }
.alert button:active { opacity: .75; }
.alert button:focus-visible { outline: .16em solid var(--ring); outline-offset: .16em; }
@keyframes alert-in { from { opacity: 0; transform: scale(.96); } }
@keyframes alert-shade { from { opacity: 0; } }
@media (prefers-reduced-motion: reduce) { .alert, .alert::backdrop { animation: none; } }
`;
