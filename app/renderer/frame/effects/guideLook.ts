import type { Appearance, Chrome } from '@vantora/studio-contracts/appearance.ts';
import { appearanceStore, followSystem, resolveChrome } from '../appearance/appearanceStore.ts';

/** Keeps Zibbo's window and the app's menu in step with the person's looks, and the other way round. */
export function syncGuideLook(): () => void {
  const report = ({ agent, chrome }: Appearance) =>
    desktop.presence.reportLook({ agent, chrome: resolveChrome(chrome) });
  const first = appearanceStore.read();
  report(first);
  desktop.presence.setEnabled(first.presence.visible);
  tellChrome(first.chrome);

  // What both sides know already is not said again, so an echo ends here.
  let { visible } = first.presence;
  const stops = [
    appearanceStore.subscribe((now, before) => {
      if (now.chrome !== before.chrome) tellChrome(now.chrome);
      if (now.chrome !== before.chrome || JSON.stringify(now.agent) !== JSON.stringify(before.agent)) report(now);
      if (now.presence.visible !== visible) desktop.presence.setEnabled((visible = now.presence.visible));
    }),
    followSystem(() => report(appearanceStore.read())),
    desktop.presence.onEnabledChanged((on) => {
      visible = on;
      appearanceStore.write({ ...appearanceStore.read(), presence: { visible: on } });
    }),
    desktop.appearance.onChromeChanged((chrome) => appearanceStore.write({ ...appearanceStore.read(), chrome })),
  ];
  return () => stops.forEach((stop) => stop());
}

/** The next launch paints its window in this chrome before any page is there. */
function tellChrome(chrome: Chrome) {
  if (!('setChrome' in desktop.appearance)) return;
  desktop.appearance.setChrome(chrome).catch((failure: unknown) => console.warn('[appearance]', failure));
}
