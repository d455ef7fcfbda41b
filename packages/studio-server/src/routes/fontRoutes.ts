/*
 * Answers GET requests for two font lists and for the bytes of one installed face. The lists pass
 * through as they come; the file route takes the first face of a family and turns each way the
 * read can fail into its own status.
 */
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import type { Hono } from 'hono';
import type { GoogleCatalogue } from '../fonts/googleCatalogue.ts';
import { readInstalledFace, type InstalledFonts } from '../fonts/installedFonts.ts';
import { Refused } from './projectRequest.ts';

export interface FontRouteParts {
  installed: InstalledFonts;
  google: Pick<GoogleCatalogue, 'list'>;
}

/** What the font field offers, and the file of an installed font, so that it can be taken into a project. */
export function installFontRoutes(routes: Hono, { installed, google }: FontRouteParts): void {
  routes.get('/fonts', async (context) => context.json({ fonts: await installed.list() }));
  routes.get('/fonts/google', async (context) => context.json({ fonts: await google.list() }));

  routes.get('/fonts/file', async (context) => {
    const family = context.req.query('family');
    if (!family) throw new Refused(400, 'family parameter required');
    const [face] = await installed.facesOf(family);
    if (!face) throw new Refused(404, 'font not found');
    // A failure with a code from `codeOf` is answered as a file out of reach, 404; one without a
    // code is a 500.
    const font = await readInstalledFace(face).catch((failure: unknown) => {
      throw codeOf(failure) === undefined
        ? new Refused(500, 'failed to read font file')
        : new Refused(404, 'font file not accessible');
    });
    if (!font) throw new Refused(413, 'font file too large');
    // The family comes from the query and goes into a quoted header value, so quotes, slashes and
    // line breaks must go: `My "Font"` with format `ttf` gives `My Font.ttf`.
    const name = `${family.replaceAll(/[^a-z\d -]/gi, '')}.${font.format}`;
    return new Response(new Uint8Array(font.bytes), {
      headers: { 'content-type': `font/${font.format}`, 'content-disposition': `attachment; filename="${name}"` },
    });
  });
}
