import { answerQuestions } from '@vantora/system/process/askedHelper.ts';
import { createOperations, type PictureOperations } from './operations.ts';
import type { EnginePlaces, PictureQuestion } from './pictureEngine.ts';
import type { FindSubject } from './subjectModel.ts';

/** Answers the app's questions in a process of its own. `open` is called with the first that needs the model. */
export function serveOperations(open: (places: EnginePlaces) => FindSubject): void {
  let places: EnginePlaces | undefined;
  let find: FindSubject | undefined;
  /** One picture after another: side by side they would only take twice the memory. */
  let turn: Promise<unknown> = Promise.resolve();
  const operations = createOperations((picture, part) => {
    const found = turn.then(() => (find ??= open(places!))(picture, part));
    turn = found.catch(() => {});
    return found;
  });

  answerQuestions<PictureQuestion, unknown>(async ({ operation, args, places: given }) => {
    places ??= given;
    if (!Object.hasOwn(operations, operation)) throw new Error(`Unknown image engine operation: ${operation}`);
    return (operations[operation as keyof PictureOperations] as (args: unknown) => Promise<unknown>)(args);
  });
}
