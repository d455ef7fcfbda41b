/*
 * Turns the setup on Home into a project: waits for what is still arriving, stops at missing
 * fields or an agent without skills, then makes the project and fills it with the video, the files
 * and the agent's words. startSetup takes one snapshot of the setup store after the waits, and the
 * helpers work from that. The project's reference state is written before the project is opened,
 * and the setup is cleared only after everything has been brought in, so a failure on the way
 * leaves it there to try again.
 */
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { chooseEngine, engineInUse, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { agentForSend, SendCancelled } from '../../composer/connect/connectAgent.ts';
import { neighbour } from '../../composer/neighbours.ts';
import { placeAttachments } from '../../composer/newProject/createAndSend.ts';
import { makeProject } from '../../composer/newProject/makeProject.ts';
import { newProjectPlan } from '../../composer/newProject/newProjectPlan.ts';
import { typedWords } from '../../composer/references/promptReference.ts';
import { referenceOf } from '../../composer/references/referenceState.ts';
import { agentCan, noSkills } from '../../composer/tools/composerTools.ts';
import { chatHost } from '../../frame/hosts/hosts.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { projectSwitches, setProject } from '../../frame/project/projectSession.ts';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { failureSentence, track } from '../../frame/reports.ts';
import { accountNow } from '../../account/accountStore.ts';
import { exampleNow } from './examples.ts';
import type { VideoFacts } from './grabFrames.ts';
import { fetchLink } from './linkFetch.ts';
import { costOf, imageCost, priceUnitNow, questionsFor } from './questionsNow.ts';
import { chosenOption } from './recreate.ts';
import {
  type DraftFile,
  filesIn,
  laneOf,
  missingFields,
  nameOfFile,
  needsCamera,
  type Setup,
  slotsOf,
  type SourceFacts,
} from './setup.ts';
import { copyStyleLine, swapLines } from './setupLines.ts';
import { clearSetup, factsOf, allCame, setupRead, useSetup } from './setupStore.ts';

/**
 * Makes the project with everything that was settled, and hands it to its chat, which sets the agent going. `asksFirst`:
 * Zibbo asks there for what is still open. Until the project is open, all of it stays on Home.
 */
export async function startSetup({ asksFirst = false } = {}): Promise<void> {
  // The flag is set before the first await, so a second press finds it and returns instead of
  // making a second project.
  if (useSetup.getState().starting) return;
  useSetup.setState({ starting: true, error: null });
  await setupRead;
  // Whoever presses at once has added them all the same.
  const takesLinks = accountNow() !== null;
  // Not awaited itself: its outcome is read from the store once allCame has waited.
  if (takesLinks) void fetchLink(useSetup.getState().link);
  await allCame();
  // Read anew after the waits, because what arrived meanwhile may have changed the source or the
  // link.
  const setup = useSetup.getState();
  // Its field says why it did not come; another video is not what they asked for.
  if (setup.linkError !== null || (takesLinks && setup.link.trim())) return useSetup.setState({ starting: false });
  const facts = factsOf(setup.source);
  // With asksFirst a missing source alone stops the start, for the chat can ask about the rest but
  // there is nothing to follow without a video.
  const missing = missingFields(setup, facts).filter(([field]) => !asksFirst || field === 'source');
  if (missing.length > 0) return tellMissing(missing);
  countPress(setup, facts, setup.video);
  try {
    await agentForSend(null);
    // A true answer means the notice has taken over. The finally below still frees starting, so
    // the notice's action can call startSetup again.
    if (offerAgentWithSkills(() => startSetup({ asksFirst }))) return;
    // fill runs as makeProject's callback, once there is a project to bring files into, and its
    // result comes back as filled.
    const { filled, project } = await makeProject(nameFor(setup), undefined, (made) => fill(made, setup, facts));
    const kits = neighbour('brandKits');
    // The kit chosen for this project goes before the one chosen for none; without the brandKits
    // neighbour there is no kit.
    const kit = kits?.chosen(project.path) ?? kits?.chosen(null);
    const brand = kit ? { id: kit.id, name: kit.name } : null;
    // With asksFirst the brand is set only if there is one, and answers are left out. Otherwise
    // both are written, the brand even as null.
    referenceOf(project.path).setState({
      createdAt: project.createdAt!,
      ...filled,
      skill: laneOf(setup, facts) === 'copy' ? 'style-sampling' : 'viral-clone',
      ...(asksFirst ? brand && { brand } : { brand, answers: {} }),
    });
    clearSetup();
    setProject(project, 'send');
    void refreshProjects();
  } catch (failure) {
    // Cancelling is the person's own choice, so it shows no error.
    if (!(failure instanceof SendCancelled)) useSetup.setState({ error: failureSentence(failure) });
  } finally {
    useSetup.setState({ starting: false });
  }
}

/** How such a film is made stands in a skill. An agent that loads none would make any film. */
function offerAgentWithSkills(again: () => Promise<void>): boolean {
  // Returns true when the start must stop. The first runnable, ready engine that loads skills is
  // offered: with Grok in use and a ready Vantora agent, the action reads “Use Vantora agent”. If
  // there is none, the notice comes without an action, so other is set whenever use runs.
  const choice = useAgentChoice.getState();
  const loadsSkills = (engine?: EngineRow) => agentCan(engine).loadsSkills;
  if (loadsSkills(engineInUse(choice, null))) return false;
  const other = choice.engines.find((row) => row.runnable && row.state === 'ready' && loadsSkills(row));
  const asked = projectSwitches();
  const hasMoved = () => projectSwitches() !== asked;
  const use = async (dismiss: () => void) => {
    dismiss();
    // Checked on both sides of the await: a person who switched projects before the press or
    // during the change of engine must not have a film started behind them.
    if (!hasMoved() && (await chooseEngine(other!.id, null, 'home')) && !hasMoved()) await again();
  };
  noticeChannel('home').showNotice(noSkills, 'info', other ? { label: `Use ${other.label}`, run: use } : null);
  return true;
}

const onCamera = new Set(['camera', 'takes', 'avatar', 'presenter']);

function tellMissing(missing: [string, string][]): void {
  // The first missing field decides which part opens: the source opens the reference, a field in
  // onCamera opens the camera, and others leave open as it was. nudge rises by one each time,
  // which tells a repeated press from the one before.
  const [field] = missing[0]!;
  useSetup.setState(({ nudge, open }) => ({
    starting: false,
    missing: new Map(missing),
    nudge: nudge + 1,
    open: field === 'source' ? 'reference' : onCamera.has(field) ? 'camera' : open,
  }));
}

/**
 * Typed words win over the example's name, and that over the file's. Only the last ending is cut
 * off: my.clip.mp4 becomes my.clip.
 */
function nameFor({ idea, source }: Setup): string {
  if (typedWords(idea)) return newProjectPlan(idea).name;
  const example = source?.kind === 'example' ? exampleNow(source.id) : undefined;
  if (example) return example.name;
  return newProjectPlan(nameOfFile((source as DraftFile).path).replace(/\.\w+$/, '')).name;
}

/** Brings everything into the project, and puts all answers into the agent's words. */
async function fill(project: RecentProject, setup: Setup, facts: SourceFacts) {
  // The source is there: startSetup stops at a missing one in either mode.
  const source = setup.source!;
  const brought =
    source.kind === 'example'
      ? await chatHost.referenceExamples.bring(project.path, source.id)
      : { video: (await desktop.assets.importReference(project.path, source.path)).name };
  // Duplicates go first, because importFiles compares the number of files that came with the
  // number of paths. The source is left out, as it was brought in above.
  const places = await importFiles(project, [...new Set(filesIn({ ...setup, source: null }))]);
  // A subset of what was imported, since onCameraOf only empties lists; each path therefore has
  // its place in the map below.
  const used = new Set(filesIn({ ...setup, source: null, ...onCameraOf(setup, facts) }));
  const words = await placeAttachments(project, setup.idea);
  const example = source.kind === 'example' ? exampleNow(source.id) : undefined;
  const label = example?.name ?? nameOfFile((source as DraftFile).path);
  return {
    video: { path: brought.video, label },
    words,
    files: [...new Set([...used].map((path) => places.get(path)!))],
    setup: [
      ...setupLines(setup, facts, (file) => places.get(file.path)!),
      ...('template' in brought && brought.template
        ? [`What the reference is built from lies in ${brought.template}: build on it.`]
        : []),
    ].join('\n'),
    ...(source.kind === 'link' && source.project && { folders: [{ path: source.project, name: label }] }),
  };
}

/** Takes and photos of a way that the person has left again come along, and the agent does not hear of them. */
function onCameraOf(setup: Setup, facts: SourceFacts): Pick<Setup, 'takes' | 'avatarImages'> {
  // With camera at avatar and a photo as its origin, the photos stay and the takes go. With camera
  // still null the takes stay. In a film that needs no camera both are empty.
  const { avatarFrom, avatarImages, camera, takes } = setup;
  const isSeen = needsCamera(laneOf(setup, facts), facts);
  return {
    takes: isSeen && camera !== 'avatar' ? takes : [],
    avatarImages: isSeen && camera === 'avatar' && avatarFrom === 'photo' ? avatarImages : [],
  };
}

/** By where they lay, where they are now. The film needs all of them. */
async function importFiles(project: RecentProject, paths: string[]): Promise<Map<string, ProjectPath>> {
  if (paths.length === 0) return new Map();
  const { files, notes } = await desktop.assets.importDropped(project.path, paths);
  if (files.length < paths.length) throw new Refusal(notes.join(' ') || 'Not all of your files could be added.');
  // Paired by position, so the import has to answer in the order of the paths. Fewer files than
  // paths has thrown above, which keeps the index in range.
  return new Map(paths.map((path, at) => [path, files[at]!.relPath]));
}

/**
 * One line for each thing settled, joined by fill. Lists left empty add no line, and a camera not
 * yet chosen is told as copy. The video for the questions is read from the store and not from the
 * snapshot, so clearSetup must not run before fill is done.
 */
function setupLines(setup: Setup, facts: SourceFacts, nameOf: (file: DraftFile) => string): string[] {
  const lane = laneOf(setup, facts);
  const { assets, avatarFrom, avatarImages, camera, presenter, swaps, takes } = setup;
  const isPhoto = avatarFrom === 'photo';
  return [
    ...(lane === 'series'
      ? ['This is the next episode of the series: keep its format, its people and its look; what happens is new.']
      : []),
    ...(lane === 'motion'
      ? ['Make its motion new: the same order, timing, layout and moves, with my own subject in it.']
      : []),
    ...(needsCamera(lane, facts)
      ? [
          copyStyleLine(
            {
              camera: camera ?? 'copy',
              takes: camera === 'avatar' ? [] : takes,
              avatarImages: isPhoto ? avatarImages : [],
              presenter: isPhoto ? null : presenter,
            },
            nameOf,
          ),
        ]
      : []),
    ...(assets.length > 0 ? [`Use my files: ${assets.map(nameOf).join(', ')}.`] : []),
    ...swapLines(slotsOf(facts.reading), swaps, imageCost(priceUnitNow()), nameOf),
    ...questionsFor(setup, facts, useSetup.getState().video).map(
      (question) => chosenOption(question, setup.answers).line,
    ),
  ];
}

/**
 * Takes the first step the value is below, so the steps must rise and a limit belongs to the step
 * after it: 15 seconds gives 15-30s, and 20 dollars gives the last name.
 */
const bucket = (value: number, steps: [most: number, name: string][], last: string) =>
  steps.find(([most]) => value < most)?.[1] ?? last;

/**
 * Costs are counted in thousandths of a dollar: 1500 is 1.5 and falls into $1-5. Number.MIN_VALUE
 * is the smallest number above zero, so a cost of exactly 0 is free. A video of unknown length
 * counts as Infinity and lands in >120s.
 */
function countPress(setup: Setup, facts: SourceFacts, video: VideoFacts | null): void {
  const { images, model } = costOf(setup, questionsFor(setup, facts, video));
  const usd = (images + model) / 1000;
  const prices: [number, string][] = [
    [Number.MIN_VALUE, 'free'],
    [1, '<$1'],
    [5, '$1-5'],
    [20, '$5-20'],
  ];
  const lengths: [number, string][] = [
    [15, '<15s'],
    [30, '15-30s'],
    [60, '30-60s'],
    [120, '60-120s'],
  ];
  track(
    `reference_video_make_pressed:${usd > 0 ? 'yes' : 'no'}:${bucket(usd, prices, '>$20')}:${bucket(video?.seconds ?? Infinity, lengths, '>120s')}`,
  );
}
