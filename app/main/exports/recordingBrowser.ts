import { createCliBrowser } from '@vantora/tools/packs/cliBrowser.ts';
import { findBrowser } from '@vantora/browser/findBrowser.ts';
import { browserFacts, type BrowserPin, createPinnedCopy } from '@vantora/browser/pinnedCopy.ts';
import { repairSandboxRead } from '@vantora/browser/sandboxRead.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { thisComputer } from '@vantora/system/packs/packList.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { dirname, join } from 'node:path';
import type { Host } from '../host.ts';
import { APP_VERSION, type CliHost, recordWith, vantoraCli } from '../vantoraCli.ts';

const longestRunMs = 120_000;

/** `browser.json` among the resources of a release that brings its own build. */
interface BrowserPins {
  mirror: string;
  builds: Record<string, BrowserPin | undefined>;
}

/** The browser that `vantora` records in. A copy that is run from its sources takes the computer's own as it is. */
export function createRecordingBrowser(host: CliHost & Pick<Host, 'log'>) {
  const { paths, log } = host;
  const root = join(paths.data, 'cli-browser');
  let placed: BrowserPin | undefined;
  const browser = createCliBrowser({
    version: APP_VERSION,
    markFile: join(paths.data, 'cli-browser.json'),
    log,
    async run(given, cwd) {
      const { program, args, env } = vantoraCli(host, given);
      return (await runFile(program, args, { env, cwd, timeoutMs: longestRunMs })).stdout;
    },
    async settleOwnCopy() {
      const pins = (await readJsonOr(join(paths.resources, 'browser.json'), undefined)) as BrowserPins | undefined;
      const pin = pins?.builds[thisComputer];
      if (!pin) return false;
      const near = await findBrowser({ hidden: true }).catch(() => undefined);
      const program = await createPinnedCopy({ root, pin, mirror: pins.mirror }).settle(near?.program);
      await repairSandboxRead(dirname(program), log);
      recordWith(program);
      placed = pin;
      return true;
    },
  });
  return {
    ...(paths.packaged ? browser : { fetch: async () => {}, wait: async () => {} }),
    /** For the report of a failed export. `isAwaited`: it failed for want of a browser. */
    facts(isAwaited: boolean) {
      const facts = browserFacts(placed, process.env.VANTORA_RECORDING_BROWSER);
      return isAwaited ? { browser_problem: browser.problem(), browser_source: facts.browser_kind } : facts;
    },
  };
}
