/*
 * Lets the agent see and change the colours of an episode's cameras. Two tools look: they fetch
 * stills, turn them into pictures through `withPictures` and add the facts as text. Two others
 * grade one camera or the whole episode and answer with what the work handed in returns. Controls
 * that were not given are removed by `given` before they go on, because a left-out control and one
 * set to 0 mean different things.
 */
import type { GradedStills, GradePreview } from '@vantora/podcast/colour/colorist.ts';
import { gradeControls, type Graded } from '@vantora/studio-contracts/podcast/grade.ts';
import { gradeLooks } from '@vantora/studio-contracts/podcast/gradeLooks.data.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { z } from 'zod';
import { picturePart } from '../preview/filmStrip.ts';
import { type Tool, tool, type ToolPart } from '../tool.ts';

interface GradeAsk {
  strength?: number | undefined;
  replace?: boolean | undefined;
}

export interface GradeWork {
  gradeStills: (project: Folder, count: number) => Promise<GradedStills[]>;
  previewGrade: (
    project: Folder,
    camera: string,
    controls: object,
    ask: GradeAsk & { count?: number },
  ) => Promise<GradePreview>;
  /**
   * `camera` may also be "all", which is passed on as it is; spreading the grade over the cameras
   * is the work of this method.
   */
  setGrade: (project: Folder, camera: string, controls: object, ask: GradeAsk) => Promise<object>;
  gradeEpisode: (project: Folder, look: string | undefined) => Promise<Graded>;
}

const amount = z.number().min(-1).max(1).optional();
/**
 * Built from the shared list of controls, so the accepted keys and the description stay in step.
 * Each is optional, and an empty object is valid.
 */
const controls = z
  .object(Object.fromEntries(gradeControls.map((control) => [control, amount])))
  .describe(`From -1 to 1, 0 for none: ${gradeControls.join(', ')}. A tenth is seen, a half is much.`);
const strength = z
  .number()
  .min(0)
  .max(1)
  .optional()
  .describe('How much of the colours that were fitted to the camera is used; left out, it stays.');
/**
 * Together with `controls` this decides between two results: with true, controls that are not
 * named are gone; without it, they remain.
 */
const replace = z.boolean().optional().describe('The camera gets these controls alone; else they go over its others.');
const looks = Object.entries(gradeLooks)
  .map(([id, { label }]) => `${id} (${label})`)
  .join(', ');

/**
 * Pictures come first, in the order of `paths`, and the facts last as one text. Nothing labels a
 * picture, so the caller's order is the only link between the two. One file that cannot be read
 * fails the whole call.
 */
async function withPictures(
  project: Folder,
  facts: object,
  paths: readonly ProjectPath[],
): Promise<{ parts: ToolPart[] }> {
  const pictures = await Promise.all(
    paths.map(async (path) => picturePart(await readInside(project, path), 640, 'jpeg')),
  );
  return { parts: [...pictures, { type: 'text', text: JSON.stringify(facts) }] };
}

/** The colours of an episode's cameras. */
export function buildGradeTools({ gradeEpisode, gradeStills, previewGrade, setGrade }: GradeWork): Tool[] {
  return [
    tool({
      name: 'podcast.seeCameras',
      teaches:
        'See each camera of the episode as it is shot, one picture each in the order of the list, with its grade now and what was measured. Begin here when the person talks about colours, light or skin. Changes nothing.',
      input: {},
      async use(_input, { project }) {
        // One still for each camera is enough to see how it was shot.
        const cameras = await gradeStills(project, 1);
        // `hasPicture` lets the agent match pictures to cameras. If the second of three has no
        // still, two pictures arrive, and they belong to the first and the third. `reason` is
        // named when there is one.
        const facts = cameras.map(({ camera, grade, reason, stills: { length } }) => ({
          ...{ camera, grade, hasPicture: length > 0 },
          ...(reason !== null && { reason }),
        }));
        return withPictures(
          project,
          { cameras: facts },
          cameras.flatMap(({ stills }) => stills),
        );
      },
    }),
    tool({
      name: 'podcast.previewGrade',
      teaches:
        'See what a grade would do to one camera: pictures before and after, in pairs. Try small steps, look at skin first, and keep the cameras alike. Changes nothing.',
      input: { camera: z.string().min(1).describe('As podcast.seeCameras names it.'), controls, strength, replace },
      // What remains in `ask` is `strength` and `replace`. Two stills are asked for, so up to two
      // pairs come back.
      async use({ camera, controls: asked, ...ask }, { project }) {
        const { after, before, ...facts } = await previewGrade(project, camera, given(asked), { ...ask, count: 2 });
        // Lays the two lists into pairs: before 1, after 1, before 2, after 2. This needs an
        // `after` for each `before`, in the same order.
        return withPictures(
          project,
          facts,
          before.flatMap((path, place) => [path, after[place]!]),
        );
      },
    }),
    tool({
      name: 'podcast.gradeCamera',
      teaches:
        'Grade one camera, or "all": every clip of it in the episode follows at once. Look at podcast.previewGrade first. It joins this turn\'s undo step.',
      looksOnly: false,
      input: {
        camera: z.string().min(1).describe('As podcast.seeCameras names it, or "all".'),
        controls,
        strength,
        replace,
      },
      // The answer of `setGrade` goes back as it is, without pictures.
      use: ({ camera, controls: asked, ...ask }, { project }) => setGrade(project, camera, given(asked), ask),
    }),
    tool({
      name: 'podcast.gradeEpisode',
      teaches: `Bring all cameras together in colour, or give them one look over that: ${looks}. It takes a minute. It joins this turn's undo step.`,
      looksOnly: false,
      input: {
        look: z
          .enum(Object.keys(gradeLooks) as [string, ...string[]])
          .optional()
          .describe('Left out, the cameras are only brought together.'),
      },
      // An undefined look is passed on and means bringing the cameras together with no look over
      // them.
      use: ({ look }, { project }) => gradeEpisode(project, look),
    }),
  ];
}

/**
 * Drops undefined and nothing else: {a: 0, b: undefined} becomes {a: 0}, so a control can be set
 * back to none. It may stand below its users because they call it when a tool runs, after the
 * module has loaded.
 */
const given = (asked: Record<string, unknown>): object =>
  Object.fromEntries(Object.entries(asked).filter(([, value]) => value !== undefined));
