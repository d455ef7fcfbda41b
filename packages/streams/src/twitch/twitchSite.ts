import { CHANNEL } from '@vantora/studio-contracts/channel.ts';

/** The services of Twitch that streams are watched with. */
export interface TwitchSite {
  /** Empty where this build has none: then nobody can sign in, and chat is read without a name. */
  clientId: string;
  chat: string;
  /** Ends with a slash. */
  identity: string;
  helix: string;
  /** Whether a page is the one on which people enter their code. */
  isActivation: (address: unknown) => address is string;
}

/** `VANTORA_TWITCH_SITE` names a stand-in for all of them; an installed copy takes none. */
export function twitchSite(env: NodeJS.ProcessEnv, packaged = false): TwitchSite {
  const standIn = packaged ? undefined : env.VANTORA_TWITCH_SITE;
  const clientId = (packaged ? undefined : env.VANTORA_TWITCH_CLIENT_ID) ?? CHANNEL.twitchClientId ?? '';
  const origins = standIn ? [new URL(standIn).origin] : ['https://www.twitch.tv', 'https://twitch.tv'];
  return {
    clientId,
    ...(standIn
      ? { chat: `${standIn.replace(/^http/, 'ws')}/chat`, identity: `${standIn}/oauth2/`, helix: `${standIn}/helix` }
      : {
          chat: 'wss://irc-ws.chat.twitch.tv:443',
          identity: 'https://id.twitch.tv/oauth2/',
          helix: 'https://api.twitch.tv/helix',
        }),
    isActivation: (address): address is string =>
      typeof address === 'string' &&
      URL.canParse(address) &&
      origins.includes(new URL(address).origin) &&
      /\/activate\/?$/.test(new URL(address).pathname),
  };
}
