interface OfferParts {
  /** A new link, in a sentence. */
  offer: () => string;
  isAgentAtWork: () => boolean;
  /** To the terminal in which the person started the app. */
  say: (sentence: string) => void;
}

/**
 * What a later launch is told when there are no windows. Any program of this computer can make one: by its link an agent at
 * work would open the app as the person, and give itself all rights. So meanwhile the link stands where the app was started.
 */
export function offerTab({ offer, isAgentAtWork, say }: OfferParts): string {
  if (!isAgentAtWork()) return `Vantora is running without windows. ${offer()}`;
  say(offer());
  return 'Vantora is running without windows, and an agent is at work. The link to open it stands in the terminal in which Vantora was started; here you get one when the agent is done.';
}
