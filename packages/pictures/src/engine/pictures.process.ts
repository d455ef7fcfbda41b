/** Finds things on pictures, and fills the holes that they leave. */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { createRequire } from 'node:module';
import { serveOperations } from './serveOperations.ts';
import { createSessions, type Runtime } from './sessions.ts';
import { createSubjectModel } from './subjectModel.ts';

serveOperations(({ model, runtime }) => {
  let library: Runtime;
  try {
    // Where the runtime lies is known only once the places are handed in, so it is loaded here and
    // not by an import. When loading fails, no model is created.
    library = createRequire(import.meta.url)(runtime) as Runtime;
  } catch (cause) {
    throw new Refusal("The cutout tool doesn't run on this computer.", { cause });
  }
  return createSubjectModel(library, createSessions(library), model);
});
