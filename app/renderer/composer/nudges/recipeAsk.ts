/*
 * Reads a message as a request for a recipe and, when it is one, opens that recipe with what the
 * message holds. `recipeAsk` makes the decision from the typed words, the references and the state
 * of the project's recipe; `openRecipeFor` acts on it and reports the outcome. The drop note draws
 * on the same recipe state to explain a refused drop. All of it goes through `recipesNow`, so with
 * either flag off no recipe opens and no note appears.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { flagOn } from '../../frame/flags.ts';
import type { RecipeAsk, RecipeState } from '../../frame/hosts/hosts.ts';
import { neighbour } from '../neighbours.ts';
import { referencesIn, referencesOf, typedWords } from '../references/promptReference.ts';

const recipesNow = () =>
  flagOn('desktop-workflow-recipes') && flagOn('desktop-workflow-pieces') ? neighbour('recipes') : undefined;

/** The one video of a message, which a recipe would work on. */
export function heldVideo(message: string) {
  const videos = referencesOf(message, 'file').filter(({ kind }) => kind === 'video');
  return videos.length === 1 ? videos[0] : undefined;
}

function recipeAsk(message: string, project: Folder | null): RecipeAsk | undefined {
  const recipes = recipesNow();
  const state = project === null ? undefined : recipes?.stateOf(project);
  const video = heldVideo(message);
  // Only a running recipe blocks a new one: a stopped, failed or done one lets the request
  // through.
  if (!recipes || (state?.begun && state.phase === 'running')) return undefined;
  // The message may refer to nothing besides its one video. A second reference beside it makes 2
  // against 1; two videos make `heldVideo` give undefined, so 2 against 0. Both are refused.
  if (referencesIn(message).length !== (video ? 1 : 0)) return undefined;
  const words = typedWords(message);
  const recording = video !== undefined || state?.recordingFinished === true;
  const read = recipes.fromRequest(words, { wide: flagOn('desktop-recipe-asks-wide'), recording });
  // A podcast request that brings its own video becomes 'footage'. When only the project's
  // finished recording counts, it stays 'podcast'.
  const recipe = read === 'podcast' && video ? 'footage' : read;
  return recipe && recipes.isAvailable(recipe, project) ? { recipe, words, video } : undefined;
}

/** Words that ask for a guided way of working open it, and go to no agent. Answers whether they did. */
export function openRecipeFor(message: string, project: Folder | null): boolean {
  const ask = recipeAsk(message, project);
  // The `!` holds because an ask exists only if `recipesNow` gave something a moment earlier in
  // the same synchronous run. `draft` carries the whole message, references included, beside the
  // typed words.
  if (ask) recipesNow()!.open(project, { ...ask, draft: message });
  return ask !== undefined;
}

const begunNotes: Record<RecipeState['phase'], string> = {
  running: 'is working on its recording. Add more files once it is done.',
  stopped: 'is stopped. Press Resume, or Continue in chat to add more files.',
  failed: 'stopped on an error. Press Try again, or Continue in chat to add more files.',
  done: 'is done. Continue in chat to add more files.',
};

/** Why files cannot be dropped into the chat while a recipe has its drops. */
export function recipeDropNote(project: Folder): string | undefined {
  const state = recipesNow()?.stateOf(project);
  if (!state?.takesDrops) return undefined;
  const { begun, hasRecording, name, needs, phase } = state;
  // Begun goes first: a begun recipe that also has its recording gets the note of its phase, not
  // the one about Change.
  if (begun) return `${name} ${begunNotes[phase]}`;
  if (hasRecording) return `${name} already has its recording. Press Change to use another.`;
  return `${name} takes ${needs === 'folder' ? "the recording session's folder" : 'one video file'}. Drop just that here.`;
}
