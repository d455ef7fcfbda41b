/*
 * Gives an agent tools to cut a thing out of a picture or video, erase it from a picture, or hand
 * a selection to the person. For pictures, a target is resolved to an asset, the engine prepares
 * it, marks are normalised and a mask is made. `change` then commits the result, reports it to the
 * job's thread and answers with a preview and the facts for a correction. Videos leave this path
 * early and go to the video cut-outs, and a proposal stops after the mask, without a write.
 */
import type { OpenedPicture } from '@vantora/pictures/engine/operations.ts';
import { clippedSides } from '@vantora/pictures/engine/overlay.ts';
import type { PictureEngine } from '@vantora/pictures/engine/pictureEngine.ts';
import type { Wanted } from '@vantora/pictures/engine/selections.ts';
import { normalizePrompts } from '@vantora/pictures/normalizePrompts.ts';
import type { PictureModels } from '@vantora/pictures/pictureModels.ts';
import type { createJobControls } from '@vantora/runs/jobControls.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { PictureVerb } from '@vantora/studio-contracts/media/pictureCommit.ts';
import type {
  ProposedSelection,
  SelectionPick,
  SelectionPrompts,
} from '@vantora/studio-contracts/media/pictureSelection.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Size } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { z } from 'zod';
import { type Writes, writesFor } from '../callWrites.ts';
import { type ToolCall, type ToolFamily, tool } from '../tool.ts';
import { findTarget, type PictureTarget } from '../pictures/pictureTarget.ts';
import type { VideoCutOuts } from '../pictures/videoCutOuts.ts';

interface PictureToolParts {
  pictures: { engine: Pick<PictureEngine, 'request'>; models: Pick<PictureModels, 'missing' | 'ensure'> };
  videoCutOuts: VideoCutOuts;
  films: { writes: Writes };
  /** Tells the person of it in the thread of the request. */
  runs: { controls: Pick<ReturnType<typeof createJobControls>, 'report'> };
  /** Shows it to the person who has the picture open. */
  propose: (selection: ProposedSelection & { projectPath: Folder; asset: ProjectPath }) => void;
}

/** A hole is filled as it is for a hand that works on the picture. */
const hole = { workSize: 512, dilate: 16 };

/**
 * Trimming comes before the length check, so a label of spaces alone is refused rather than kept
 * as empty.
 */
const label = z
  .string()
  .trim()
  .min(1)
  .max(60)
  .default('subject')
  .describe('What the thing is called, in a word or two');
/**
 * Only the types are checked here. Whether marks fit together and lie inside the picture is
 * settled by `choice`, once the picture's size is known.
 */
const marks = z
  .object({
    points: z.array(z.array(z.number())).default([]).describe('[x, y] in pixels of the picture'),
    labels: z.array(z.number()).default([]).describe('For each point: 1 belongs to it, 0 does not'),
    box: z.array(z.number()).nullable().default(null).describe('[left, top, right, bottom] in pixels of the picture'),
  })
  .describe('Where the thing is: a box around it, points on it, or both');
/**
 * Has an effect only for one point without a box; `choice` turns it into 0 for other marks.
 */
const pick = z
  .int()
  .min(0)
  .max(2)
  .default(0)
  .describe('With a single point: 0 takes the largest thing that it can mean, 2 the smallest');
const target = z
  .string()
  .min(1)
  .max(1000)
  .describe('A file of the project, or a CSS selector or data-vna-id of the element that shows it');
const corrects = z.string().min(1).optional().describe('`correction` of an earlier answer that this one replaces');

/** Things are cut out of pictures and videos, or taken off them, on the person's computer. */
export function buildPictureTools({ films, pictures, propose, runs, videoCutOuts }: PictureToolParts): ToolFamily {
  const { engine, models } = pictures;

  async function open(project: Folder, asset: ProjectPath, signal: AbortSignal): Promise<OpenedPicture & Size> {
    // An `ensure` that answers false ends the call before the file is opened.
    if (!(await models.ensure(['subject'], { signal }))) throw new Refusal('The download was stopped.');
    const file = await insideProject(project, asset);
    // The result joins the path with what `prepare` found out, such as the size and `imageKey`. It
    // is spread into each later engine request, so they all speak of the same picture.
    return { file, ...(await engine.request('prepare', { file }, signal)) };
  }

  /** As it was asked for, and as it is thought of. */
  function choice(region: z.output<typeof marks>, asked: number, picture: Size) {
    // Normalising needs the real size, as marks are in pixels of the picture and not of the
    // preview.
    const prompts = normalizePrompts(region as unknown as SelectionPrompts, picture);
    // Pick 2 with a single point stays 2; with two points, or a point and a box, it becomes 0.
    const isClick = prompts.points.length === 1 && !prompts.box;
    return { prompts, pick: (isClick ? asked : 0) as SelectionPick };
  }

  /** As it is cut out, so it is shown. */
  const chosenAs = (wanted: Wanted) => ({ wanted, onlyClicked: wanted !== 'subject' });

  async function maskOf(picture: OpenedPicture, wanted: Wanted, signal: AbortSignal) {
    const mask = await engine.request('finalize', { ...picture, ...chosenAs(wanted) }, signal);
    // An empty mask is stopped here, before a caller could commit or propose it.
    if (mask.area === 0) throw new Refusal('There is nothing that could be told from the rest. Mark it with a box.');
    return mask;
  }

  // Shared by cutting out and erasing, which differ only in the fill and the verb. Everything up
  // to the commit only reads and computes, so a refusal or a stop before it leaves the project as
  // it was.
  async function change(
    { element, asset }: PictureTarget,
    verb: PictureVerb,
    what: { label: string; corrects?: string | undefined; region?: z.output<typeof marks> | undefined; pick: number },
    call: ToolCall,
  ) {
    const { job, project, signal } = call;
    const picture = await open(project, asset, signal);
    // Without a region there is nothing to choose from: `wanted` becomes 'subject', and the pick
    // that was passed is ignored.
    const chosen = what.region && choice(what.region, what.pick, picture);
    const wanted: Wanted = chosen ? { ...chosen.prompts, pick: chosen.pick } : 'subject';
    const mask = await maskOf(picture, wanted, signal);
    // The preview is asked for with the same choice as the mask, so what the agent sees is what
    // gets committed.
    const seen = await engine.request('showAgent', { ...picture, ...chosenAs(wanted) }, signal);
    // Sides can only be clipped by a box, so points alone or no region give an empty list.
    const clipped = chosen?.prompts.box ? clippedSides(mask.alpha, picture, chosen.prompts.box) : [];
    // An element is recorded by its vnaId if it has one and otherwise by its selector, never by
    // both. For a plain file both are null and no target page is set.
    const record = {
      projectId: project,
      assetPath: asset,
      imageKey: picture.imageKey,
      targetVnaId: element?.vnaId ?? null,
      targetSelector: element?.vnaId === undefined ? (element?.selector ?? null) : null,
      ...(element && { targetFile: element.page }),
      label: what.label,
      mask,
      prompts: chosen?.prompts ?? { points: [], labels: [], box: null },
      ...(what.corrects !== undefined && { corrects: what.corrects }),
    };
    // Stays false for a cut-out. Below, `png` therefore also decides which kind of record is
    // committed and how the report is worded.
    const png = verb === 'removeObject' && (await engine.request('fill', { ...picture, mask, ...hole }, signal));
    // The last check of the signal in this method, placed before the first write.
    signal.throwIfAborted();
    const { commitPicture } = await import('@vantora/pictures/commitPicture.ts');
    const made = await commitPicture(
      { engine, writes: writesFor(call, films.writes) },
      project,
      png ? { ...record, verb: 'removeObject', fill: { ...hole, png } } : { ...record, verb: 'cutOut' },
    );
    // A call without a job has no thread to report to, so the report is skipped while the commit
    // stands.
    if (job !== undefined) {
      const { vnaId, page } = element ?? {};
      // `from` is given when the element had an id and the result is on the page, or when neither
      // is so. If the element was known by its selector alone and only the result has an id, it is
      // left out.
      const isOnPage = made.vnaId !== undefined;
      runs.controls.report(job, [
        {
          ...{ kind: 'picture', at: Date.now(), verb, asset: made.files[0]! },
          label: `${png ? 'Removed' : 'Cut out'} the ${what.label}`,
          // What is known by a selector alone may be another thing by then.
          ...(isOnPage === (vnaId !== undefined) && { from: asset }),
          ...(chosen && { selection: { ...chosen, label: what.label } }),
          ...(vnaId !== undefined && page !== undefined && { shownBy: { vnaId, file: page } }),
        },
      ]);
    }
    // A preview 1000 px wide of a picture 4000 px wide gives 0.25, so x 300 on the preview is x
    // 1200 in the picture.
    const scale = seen.width / picture.width;
    // `correction` is the name of the new file itself; sent back as `corrects`, it tells the next
    // commit which result to replace.
    const facts = {
      file: made.files[0],
      correction: made.files[0],
      source: asset,
      vnaId: made.vnaId ?? null,
      label: what.label,
      area: mask.area,
      ...(png && { fill: hole }),
      clippedSides: clipped,
      pictureSize: [picture.width, picture.height],
      scale,
    };
    return {
      parts: [
        { type: 'image' as const, data: Buffer.from(seen.jpeg).toString('base64'), mimeType: 'image/jpeg' },
        {
          type: 'text' as const,
          text: `${summaryOf(mask.area, picture, scale, clipped)} ${JSON.stringify(facts)}`,
        },
      ],
    };
  }

  return {
    // `missing` answering undefined takes these tools away; any other answer, even one that lists
    // models still to fetch, keeps them offered.
    isOffered: async () => (await models.missing()) !== undefined,
    tools: [
      tool({
        name: 'media.cutOut',
        teaches:
          'Cut somebody or something out of a picture, so that it can stand before words, move on its own or lie on another ground. Without `region` it takes what the picture is of; with one, exactly that thing. Name the element of the film and the cut-out is placed over it; name a file and you get a new file with transparency. Look at the answer: magenta is left out. If a part lacks, call again with a better region and the returned correction. For a video it takes away everything around its people; that takes minutes.',
        looksOnly: false,
        input: { target, label, region: marks.optional(), pick, corrects },
        async use({ target: name, ...what }, call) {
          // The target is resolved first because a selector says nothing of the kind; only the
          // asset behind it does.
          const found = await findTarget(call.project, name);
          if (kindOf(found.asset) !== 'video') return change(found, 'cutOut', what, call);
          // Videos take neither corrections nor regions, and both are refused before the long work
          // starts.
          if (what.corrects !== undefined) throw new Refusal('Video cut-outs do not accept correction references.');
          if (what.region)
            throw new Refusal(
              "A region in a video isn't cut out by this tool yet: leave region out to keep the video's people, or cut a still frame out as a picture.",
            );
          // Label and pick are not passed on for a video. The answer may say that the work is
          // still going, and the same call is then made again.
          return videoCutOuts.wait(found, call, writesFor(call, films.writes));
        },
      }),
      tool({
        name: 'image.erase',
        teaches:
          'Take something off a picture that has no business there: a sign, a cable, a stranger. What was behind it is filled in from around it, which works for small things on quiet ground, and not for what covers half the picture. The element of the film shows the cleaned picture at once.',
        looksOnly: false,
        input: { target, label, region: marks, pick, corrects },
        async use({ target: name, ...what }, call) {
          const found = await findTarget(call.project, name);
          // A video is refused here because `change` treats its asset as a picture.
          if (kindOf(found.asset) === 'video')
            throw new Refusal('erase works on pictures: name a picture file or the element showing one.');
          return change(found, 'removeObject', what, call);
        },
      }),
      tool({
        name: 'image.proposeSelection',
        teaches:
          'Only when the person asked you to find something in a picture that they are editing in the app: hand your marks back to their selection instead of changing the picture. They see it selected and finish the edit themselves. Writes nothing.',
        input: { asset: z.string().min(1).describe('File of the project'), region: marks, pick, label },
        async use({ asset, label: name, pick: asked, region }, { project, signal }) {
          const picture = await open(project, asset, signal);
          const chosen = choice(region, asked, picture);
          // The mask is made only to measure the area and to be sure that something is there; an
          // empty one throws, so the person is not handed a selection of nothing.
          const { area } = await maskOf(picture, { ...chosen.prompts, pick: chosen.pick }, signal);
          propose({ projectPath: project, asset, ...chosen, label: name });
          // The agent gets back the normalised prompts and the pick that was really used, the same
          // ones that the person sees.
          return { area, ...chosen };
        },
      }),
    ],
  };
}

/**
 * At scale 0.25 the middle sentence tells the agent to divide by 0.250. Without a smaller preview
 * or clipped sides those entries are false and are filtered out before joining.
 */
function summaryOf(area: number, { height, width }: Size, scale: number, clipped: readonly string[]): string {
  const small = scale.toFixed(3);
  return [
    `${area} px kept; magenta is left out.`,
    scale < 1 &&
      `This preview is ${small}× the picture, which is ${width}×${height} px: divide anything you read off the preview by ${small} before using it as a prompt.`,
    clipped.length > 0 &&
      `The selection runs along the box's ${clipped.join(', ')} edge, so the object is probably cut off there: enlarge the box on that side and call again with the same target and the returned correction reference as corrects.`,
  ]
    .filter(Boolean)
    .join(' ');
}
