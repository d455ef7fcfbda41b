/*
 * Plans what a project would send to the cloud, and then either prints that plan or has
 * `renderInCloud` do the work. Whatever can be refused here, such as a missing file, a project
 * that is too big or an unknown format, is refused before the service is asked for anything. The
 * progress display gets its events through `tell` and is ended once the film is saved.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { terminalTextDeep } from '@vantora/core/text/terminalText.ts';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { CLOUD_FPS_TEXT, cloudFps } from '@vantora/studio-contracts/exports/frameRate.ts';
import { randomUUID } from 'node:crypto';
import { basename, join, resolve } from 'node:path';
import { planUpload } from '../cloud/planUpload.ts';
import { renderInCloud } from '../cloud/renderInCloud.ts';
import { QUALITIES } from '../render/formats.ts';
import { RenderFailure } from '../render/renderFailure.ts';
import { choose, type Command, textOf } from './command.ts';
import { createProgress } from './progress.ts';

/**
 * Takes the place of the plan when an asset ID is given. Nothing is missing or too big in it, so
 * the checks below let it pass and the folder isn't read.
 */
const nothingToSend = { files: [], leftOut: [], missing: [], tooBig: false, sizeBytes: 0, limitBytes: 0 };

export const cloudCommand: Command = {
  usage: 'cloud render <folder>',
  help: 'Renders a film in the cloud.\nVANTORA_CLOUD_URL and VANTORA_CLOUD_TOKEN say where and as whom; --dry-run needs neither.',
  example: 'vantora cloud render my-film --dry-run',
  options: {
    output: { type: 'string', short: 'o', value: 'FILE', help: 'Where the video goes' },
    format: { type: 'string', value: 'NAME', help: 'mp4, webm, mov' },
    resolution: { type: 'string', value: 'NAME', help: '1080p, 4k' },
    quality: { type: 'string', value: 'WORD', help: QUALITIES.join(', ') },
    fps: { type: 'string', value: 'RATE', help: CLOUD_FPS_TEXT },
    'idempotency-key': {
      type: 'string',
      value: 'KEY',
      help: 'The same key collects the same render, and is charged once',
    },
    'asset-id': { type: 'string', value: 'ID', help: 'The project as the cloud has it, in place of the folder' },
    'dry-run': { type: 'boolean', help: 'Only tells what would be sent' },
    json: { type: 'boolean', help: 'Progress as one JSON event a line' },
    received: { type: 'boolean' }, // the app knows that the project came from somebody else
  },
  // "cloud render my-film" gives the folder "my-film" and the usual page; a third word names
  // another page.
  async run({ names: [verb, named = '.', entry = FILM_PAGE], options, signal }) {
    if (verb !== 'render') throw new Refusal('The cloud command knows "render": vantora cloud render my-film');
    const folder = resolve(named);
    const assetId = textOf(options['asset-id']);
    // `files` is taken out of the plan, so the JSON of a dry run holds the sizes and what is
    // missing or left out, but not the list of files.
    const { files, ...plan } = assetId ? nothingToSend : await planUpload(folder, entry, options.received === true);
    // Comes before the environment is read, which is why a dry run needs no address or token.
    // Missing files and a size over the limit are told here and don't fail.
    if (options['dry-run']) {
      // File names pass `terminalTextDeep` only for the lines of text; the JSON is made from the
      // plan as it is.
      const { missing, leftOut } = terminalTextDeep(plan);
      const lines = [
        `${files.length} files, ${fileSize(plan.sizeBytes)} of ${fileSize(plan.limitBytes)} at most.`,
        ...missing.map((path) => `Missing: ${path}`),
        ...leftOut.map(({ path, reason }) => `Left out: ${path} (${reason})`),
      ];
      return void process.stdout.write(`${options.json ? JSON.stringify(plan) : lines.join('\n')}\n`);
    }

    const { VANTORA_CLOUD_URL: address, VANTORA_CLOUD_TOKEN: token, VANTORA_CLOUD_POLL_SECONDS: poll } = process.env;
    if (!address || !token) throw new Refusal('No cloud service is set up. Render on this computer: vantora render');
    // Stops at the first missing file and names that one; the dry run lists them all. As a
    // `RenderFailure` it carries a code for whoever asked for JSON.
    if (plan.missing[0]) throw new RenderFailure('source_missing', `${plan.missing[0]} is missing from this project.`);
    if (plan.tooBig)
      throw new RenderFailure(
        'cloud_failed',
        `This project is ${fileSize(plan.sizeBytes)}; the cloud takes up to ${fileSize(plan.limitBytes)}.`,
      );
    // 30 when left out. A rate for which `cloudFps` gives nothing is refused with the same text
    // that the help shows.
    const fps = cloudFps(Number(options.fps ?? 30));
    if (!fps) throw new Refusal(`${CLOUD_FPS_TEXT}.`);
    const format = choose('format', textOf(options.format) ?? 'mp4', ['mp4', 'webm', 'mov']);
    const resolution = choose('resolution', textOf(options.resolution) ?? '1080p', ['1080p', '4k']);
    const quality = choose('quality', textOf(options.quality) ?? 'standard', QUALITIES);
    // The folder gives the name: "my-film" with "webm" goes to my-film/renders/my-film.webm. This
    // holds with an asset ID too, where the folder is the current one unless another is named.
    const output = resolve(textOf(options.output) ?? join(folder, 'renders', `${basename(folder)}.${format}`));
    const progress = createProgress(options.json === true);
    // Without a key of the person's own each run gets a new one, and so is a new order to the
    // service; only a repeated key collects an earlier render. For the pause between looks, "0.5"
    // is taken as it is, while an unset, zero or unreadable value becomes 2 seconds.
    await renderInCloud({
      folder,
      assetId,
      entry,
      files,
      output,
      settings: { format, resolution, quality, fps },
      key: textOf(options['idempotency-key']) ?? randomUUID(),
      service: { address, token },
      pollSeconds: Number(poll) > 0 ? Number(poll) : 2,
      signal,
      tell: progress.tell,
    });
    // Reached only when the film has been saved; a failure goes past it to the handler of the
    // program.
    progress.end(output);
  },
};
