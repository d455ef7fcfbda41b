/** Finds things on pictures, and fills the holes that they leave, in a process of its own. */
import { answerQuestions } from '@vantora/system/process/askedHelper.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { createRequire } from 'node:module';
import type { PictureQuestion } from './pictureEngine.ts';
import { createOperations, type PictureOperations } from './operations.ts';
import { createSessions, type ModelPlace, type Runtime } from './sessions.ts';
import { createSubjectModel, type FindSubject } from './subjectModel.ts';

let find: FindSubject | undefined;
/** One picture after another: side by side they would only take twice the memory. */
let turn: Promise<unknown> = Promise.resolve();

function opened(runtime: string, model: ModelPlace): FindSubject {
  let library: Runtime;
  try {
    library = createRequire(import.meta.url)(runtime) as Runtime;
  } catch (cause) {
    throw new Refusal("The cutout tool doesn't run on this computer.", { cause });
  }
  return createSubjectModel(library, createSessions(library), model);
}

let places: PictureQuestion['places'] | undefined;
const operations = createOperations((picture, part) => {
  const found = turn.then(() => (find ??= opened(places!.runtime, places!.model))(picture, part));
  turn = found.catch(() => {});
  return found;
});

answerQuestions<PictureQuestion, unknown>(async ({ operation, args, places: given }) => {
  places ??= given;
  if (!Object.hasOwn(operations, operation)) throw new Error(`Unknown image engine operation: ${operation}`);
  return (operations[operation as keyof PictureOperations] as (args: unknown) => Promise<unknown>)(args);
});
