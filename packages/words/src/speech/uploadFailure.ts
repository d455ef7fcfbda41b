import { whyNoAnswer } from './postSpeech.ts';

/** How the maker's storage begins its own sentences, which are shown as they are. */
const storageWords = "Zentrik's storage refused";

/** Why a file did not get to the service. `what`: "audio". */
export function uploadFailureWords(failure: unknown, what: string): string {
  const { message = String(failure), name } = failure as Partial<Error>;
  const cause = whyNoAnswer(failure);
  if (cause === 'timeout' || name === 'TimeoutError')
    return `The ${what} upload took too long and was stopped. Try again on a faster connection.`;
  if (name === 'AbortError') return `The ${what} upload was stopped.`;
  if (message.startsWith(storageWords)) return message;
  if (cause === 'offline' || failure instanceof TypeError)
    return `Couldn't upload the ${what}. Check your connection and try again.`;
  return `Couldn't upload the ${what}: ${message}`;
}
