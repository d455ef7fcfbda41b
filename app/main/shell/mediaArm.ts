import type { AppWindow, Dialogs, PageInput, Right, Windows } from '@vantora/shell/types.ts';
import type { cameraBridge } from '@vantora/studio-contracts/bridge/areas/camera.ts';
import type { microphoneBridge } from '@vantora/studio-contracts/bridge/areas/microphone.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { track } from '@vantora/system/reports/track.ts';

type Device = NonNullable<PageInput['device']>;

interface MediaArmParts {
  window: () => Pick<AppWindow, 'id' | 'on'> | undefined;
  permit: Windows['permit'];
  ask: Dialogs['message'];
  /** See `mainWindow`. */
  heard: () => Promise<void>;
  now?: () => number;
}

const pressLifeMs = 1_000;
const rightsOf: Record<Device, Right[]> = {
  microphone: ['microphone'],
  camera: ['camera'],
  cameraSound: ['camera', 'microphone'],
};

/**
 * Camera and microphone are closed to the page until the person presses a control that is marked for them. The browser
 * ends a recording when its right is taken back, so an arming lasts until the page lets go, is loaded anew or closes.
 */
export function createMediaArm({ window, permit, ask, heard, now = Date.now }: MediaArmParts) {
  const armed = new Set<Device>();
  const counted = new Set<string>();
  let press: { device: Device | undefined; at: number } | undefined;
  let watched: string | undefined;
  /** How often each was let go of. Who does so while the person is still asked does not get it afterwards. */
  const letGo: Record<Device, number> = { microphone: 0, camera: 0, cameraSound: 0 };
  let isAsking = false;

  async function apply() {
    for (const right of rightsOf.cameraSound)
      await permit(
        right,
        [...armed].some((device) => rightsOf[device].includes(right)),
      );
  }
  function release(...devices: Device[]) {
    for (const device of devices) {
      armed.delete(device);
      letGo[device] += 1;
    }
    return apply();
  }

  /** Uses the press up, whatever it was for. */
  async function takePress({ sender }: CallEvent, device: Device): Promise<boolean> {
    const own = window();
    if (sender.kind !== 'window' || sender.windowId !== own?.id) return false;
    if (watched !== own.id) {
      watched = own.id;
      const left = () => {
        release('microphone', 'camera', 'cameraSound').catch(() => {}); // the browser has gone, and its rights with it
      };
      for (const end of ['loaded', 'crashed', 'closed'] as const) own.on(end, left);
    }
    const isFresh = () => press?.device === device && now() - press.at <= pressLifeMs;
    if (!isFresh()) await heard();
    const counts = isFresh();
    press = undefined;
    return counts;
  }

  function refuseCamera(reason: 'no-press' | 'busy' | 'declined'): never {
    if (!counted.has(reason)) track('desktop_camera_refused', { reason });
    counted.add(reason);
    throw new Refusal(
      reason === 'declined' ? 'The camera was not turned on.' : 'The camera opens only from a press in the app.',
    );
  }

  async function armCamera(event: CallEvent, sound?: boolean) {
    const device = sound === true ? 'cameraSound' : 'camera';
    const before = letGo[device];
    if (!(await takePress(event, device))) refuseCamera('no-press');
    if (isAsking) refuseCamera('busy');
    isAsking = true;
    const { button } = await ask({
      kind: 'question',
      message: sound === true ? 'Turn on the camera and the microphone?' : 'Turn on the camera?',
      buttons: ['Turn on', 'Cancel'],
    }).finally(() => (isAsking = false));
    if (button !== 0 || letGo[device] !== before) refuseCamera('declined');
    armed.add(device);
    await apply();
    return true as const;
  }

  return {
    /** The page has one of them, and perhaps records. */
    isOn: () => armed.size > 0,
    hear({ type, device }: PageInput) {
      if (type === 'click') press = { device, at: now() };
    },
    handlers: {
      'camera:arm': armCamera,
      'camera:release': () => release('camera', 'cameraSound'),
      async 'microphone:arm'(event) {
        const before = letGo.microphone;
        if (!(await takePress(event, 'microphone')))
          throw new Refusal('The microphone opens only from a press in the app.');
        if (letGo.microphone !== before) throw new Refusal('The microphone was not turned on.');
        armed.add('microphone');
        await apply();
        return true as const;
      },
      'microphone:release': () => release('microphone'),
    } satisfies Handlers<typeof cameraBridge & typeof microphoneBridge>,
  };
}
