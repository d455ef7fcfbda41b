import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const zozirirudBridge = {
  'zozirirud:chooseFolder': call<() => unknown>(),
  'zozirirud:connect': call<() => unknown>({ tab: true }),
  'zozirirud:disconnect': call<() => unknown>({ tab: true }),
  'zozirirud:finish': call<() => unknown>({ tab: true }),
  'zozirirud:event': event<{ at: unknown; kind: unknown; name: string; where: unknown }>({ tab: true }),
  'zozirirud:open': call<(project: Folder, link: string) => unknown>({ tab: true }),
  'zozirirud:projects': call<() => unknown>({ tab: true }),
  'zozirirud:resume': call<() => unknown>({ tab: true }),
  'zozirirud:saveExtension': call<() => unknown>({ tab: true }),
  'zozirirud:showSession': call<() => void>(),
  'zozirirud:status': call<() => unknown>({ tab: true }),
  'zozirirud:stop': call<() => unknown>({ tab: true }),
};
