/*
 * Offers fonts to the pages in two ways: HTTP routes for the installed fonts and the Google
 * catalogue, and bridge calls that install, preview and list. Both use the app's one catalogue,
 * and the install call consults it to choose where a family comes from.
 */
import { createInstalledFonts } from '@vantora/studio-server/fonts/installedFonts.ts';
import { createMakerFonts } from '@vantora/studio-server/fonts/makerFonts.ts';
import { installFontRoutes } from '@vantora/studio-server/routes/fontRoutes.ts';
import { answerRefusal } from '@vantora/studio-server/routes/projectRoutes.ts';
import type { fontsBridge } from '@vantora/studio-contracts/bridge/areas/fonts.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import { request } from '@vantora/system/http/request.ts';
import { Hono } from 'hono';
import { projectsOf } from '../projects/projectService.ts';
import type { Host } from '../host.ts';
import { googleFontsOf } from './googleFonts.ts';
import { projectFontsOf } from './projectFonts.ts';
import { studioOf } from '../studio/studioService.ts';

/**
 * In UTF-16 units, as slice counts. Only the page's text is cut, not the family name that stands
 * in for it.
 */
const longestSample = 256;

/** Fonts of this computer and of Google Fonts, for projects. */
export function installFonts(host: Host): void {
  const { handlers, joints, server } = host;
  const catalogue = googleFontsOf(host);
  const studio = studioOf(host);
  const fetch = request as unknown as typeof globalThis.fetch; // the same, through the person's proxy
  const fonts = projectFontsOf(host);
  // Asked at each use, so a changed flag or account counts without a restart. Undefined when the
  // flag is off or no account is provided.
  const access = async () => ((await flagOn('desktop-zentrik-fonts')) ? joints.ask('account')?.access() : undefined);
  const makerFonts = createMakerFonts({ access, google: catalogue, fonts, fetch, log: host.log });

  server.slot('projectApi', (routes) => {
    const api = new Hono();
    // Set on the inner app, so that it covers the routes mounted here and leaves the slot's other
    // routes alone.
    api.onError(answerRefusal);
    installFontRoutes(api, { installed: createInstalledFonts(), google: catalogue });
    routes.route('/api', api);
  });

  handlers.add({
    async 'fonts:install'(_event, project, family, weight, italic) {
      // Both checks come before any font is fetched, and the folder that check answers is used
      // from here on, not the page's own spelling.
      const folder = await projectsOf(host).open.check(project);
      studio.assertProjectWritable(folder);
      // Google comes first: a family in its catalogue is installed from there, and access is not
      // even asked. An unknown family without access also goes to installGoogle.
      const isOwn = !(await catalogue.has(String(family))) && (await access()) !== undefined;
      // Both methods are called without their objects, so neither may rely on "this".
      const install = isOwn ? makerFonts.install : fonts.installGoogle;
      const { path, weight: given, style } = await install(folder, String(family), weight, italic === true);
      return { path, weight: Number(given), style };
    },
    'fonts:preview': (_event, family, text) =>
      fonts.sample(String(family), typeof text === 'string' && text ? text.slice(0, longestSample) : String(family)),
    'fonts:zentrik': () => makerFonts.list(),
  } satisfies Handlers<typeof fontsBridge>);
}
