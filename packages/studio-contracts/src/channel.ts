/** Where new builds come from. */
export interface ReleaseFeed {
  /** https, without "/" at the end: the folder that `dev/releases/publish.ts` fills. */
  folder: string;
  /** Another address of the same folder, for networks that keep the first one out. */
  mirror?: string;
  /** PEM texts of the public keys that sign it. The private ones never come near the code. */
  keys: string[];
  /** The page for people who fetch a build by hand; told the system as "?system=linux". */
  downloads?: string;
}

/** Under which name this build lives beside others on one computer. */
export interface ReleaseChannel {
  id: string;
  /** The app's name for people. */
  name: string;
  /** Name of the app's entry in the settings of outside agents. */
  mcpName: string;
  /** What earlier versions called that entry. */
  legacyMcpName?: string;
  bundleId: string;
  /** Links that open the app, without ":". */
  linkSchemes: string[];
  /** Where people sign in to the maker's services. A build without it works alone. */
  signinSite?: string;
  /** Origins, as "https://host", from which a link may bring a project's archive. */
  archiveSites?: string[];
  /** Where the maker keeps the films of review pages: https origins, separated by commas. */
  reviewStorage?: string;
  /** Pictures and films of the app's own pages that do not ship with it, without "/" at the end; `media.json` names them. */
  mediaStore?: string;
  /** Where people talk about the app: https addresses. */
  community?: { discord?: string; reddit?: string };
  /** Under which the app is known to Twitch; without it nobody can sign in there. */
  twitchClientId?: string;
  /** The services that are being worked on, for builds that may try them. */
  developerBackend?: { site: string; clientId: string };
  /** The command-line tool's name in the public registry, once the maker holds it there. */
  cliPackage?: string;
  /** A channel without it has no updates. */
  releases?: ReleaseFeed;
}

export const CHANNEL: ReleaseChannel = {
  id: 'prod',
  name: 'Vantora',
  mcpName: 'vantora',
  bundleId: 'app.vantora.desktop',
  linkSchemes: ['vantora'],
};
