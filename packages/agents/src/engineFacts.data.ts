/**
 * All that is known of the coding agents, each fact as its maker publishes it: in the manual under `docs`, in the
 * README of the npm package, or in what the program says of itself. What is not certain is left out; then the program
 * is asked, or the person is led to the manual.
 */
export const engineFacts = {
  claude: {
    label: 'Claude Code',
    program: 'claude',
    ownSkills: 'claude',
    listsSkills: true,
    callsSkills: 'by-command',
    takesPlugins: true,
    staysForChats: true,
    compacts: true,
    hasAutoMode: true,
    tellsModel: true,
    tellsServers: true,
    takesRules: true,
    streamsTools: true,
    speaksAtOnce: true,
    hasSmallModel: true,
    drivesComputer: true,
    keepsSessions: true,
    sessionsByFolder: true,
    keepsTranscripts: true,
    tellsUsage: true,
    keys: ['ANTHROPIC_API_KEY', 'ANTHROPIC_AUTH_TOKEN', 'CLAUDE_CODE_OAUTH_TOKEN'],
    billing: { key: 'ANTHROPIC_API_KEY', choices: ['auto', 'login', 'entered', 'shell'] },
    home: 'CLAUDE_CONFIG_DIR',
    statusCommand: ['auth', 'status'],
    signInCommand: 'claude auth login',
    signsInByBrowser: true,
    takesSignInCode: true,
    docs: 'https://code.claude.com/docs/en/setup',
    // The manual's "Native install"; the package is the one that its README names.
    install: {
      script: { url: 'https://claude.ai/install.sh', shell: 'bash' },
      windows: 'irm https://claude.ai/install.ps1 | iex',
      npm: '@anthropic-ai/claude-code',
    },
    update: { own: ['update'], winget: 'Anthropic.ClaudeCode' },
    // Its changelog: the first version with plugins, which carry the app's guides.
    minimum: '2.0.12',
  },
  codex: {
    label: 'Codex',
    program: 'codex',
    worksAsServer: true,
    ownSkills: 'codex',
    callsSkills: 'by-full-name',
    notCalls: ['error', 'todo_list'],
    whyFullAccessOnWindows: 'On Windows, Codex’s sandbox stops its tools from reading their output',
    takesRules: true,
    drivesComputer: true,
    keepsSessions: true,
    keys: ['CODEX_API_KEY'],
    billing: { key: 'CODEX_API_KEY', choices: ['login', 'entered', 'shell'] },
    home: 'CODEX_HOME',
    statusCommand: ['login', 'status'],
    signInCommand: 'codex login',
    signsInByBrowser: true,
    docs: 'https://developers.openai.com/codex/cli',
    // The README of its npm package.
    install: {
      script: { url: 'https://chatgpt.com/codex/install.sh', shell: 'sh' },
      windows: 'irm https://chatgpt.com/codex/install.ps1 | iex',
      npm: '@openai/codex',
    },
    update: { own: ['update'] },
  },
  grok: {
    label: 'Grok',
    program: 'grok',
    takesRules: true,
    loadsNoSkills: true,
    leavesOwnSkills: true,
    noDotsInNames: true,
    keepsSessions: true,
    signInCommand: 'grok login',
    docs: 'https://grok.com',
    update: { own: ['update'], knowsItsSource: true },
  },
  agy: {
    label: 'Antigravity',
    program: 'agy',
    ownSkills: 'claude',
    checkedByApp: true,
    keepsToolEntry: true,
    approvesCommands: true,
    keepsSessions: true,
    signInCommand: 'agy login',
    docs: 'https://antigravity.google',
    update: { own: ['update'], knowsItsSource: true },
  },
  opencode: {
    label: 'OpenCode',
    program: 'opencode',
    keepsSessions: true,
    statusCommand: ['auth', 'list'],
    signInCommand: 'opencode auth login',
    docs: 'https://opencode.ai/docs',
    // The manual's "Install"; on Windows it names npm.
    install: { script: { url: 'https://opencode.ai/install', shell: 'bash' }, npm: 'opencode-ai' },
    update: { own: ['upgrade'], knowsItsSource: true },
  },
  copilot: {
    label: 'Copilot',
    program: 'copilot',
    loadsNoSkills: true,
    keepsSessions: true,
    fullAccessOnly: true,
    // The last one names a model of another service, or of this computer.
    keys: ['COPILOT_GITHUB_TOKEN', 'GH_TOKEN', 'GITHUB_TOKEN', 'COPILOT_PROVIDER_BASE_URL'],
    signInCommand: 'copilot login',
    signsInByBrowser: true,
    docs: 'https://docs.github.com/copilot',
    // The README of its npm package.
    install: { script: { url: 'https://gh.io/copilot-install', shell: 'bash' }, npm: '@github/copilot' },
    update: { own: ['update'], knowsItsSource: true },
  },
  hermes: {
    label: 'Hermes',
    program: 'hermes',
    loadsNoSkills: true,
    keepsSessions: true,
    fullAccessOnly: true,
    signInCommand: 'hermes setup',
    docs: 'https://hermes-agent.nousresearch.com/docs',
    update: { own: ['update', '--yes'], knowsItsSource: true },
  },
  openclaw: {
    label: 'OpenClaw',
    program: 'openclaw',
    keepsSessions: false,
    fullAccessOnly: true,
    signInCommand: 'openclaw configure',
    docs: 'https://docs.openclaw.ai',
    update: { own: ['update'], npm: 'openclaw' },
  },
  qoder: {
    label: 'Qoder',
    program: 'qodercli',
    loadsNoSkills: true,
    keepsSessions: true,
    fullAccessOnly: true,
    keys: ['QODER_PERSONAL_ACCESS_TOKEN'],
    statusCommand: ['status'],
    signInCommand: 'qodercli login',
    docs: 'https://docs.qoder.com/cli',
    update: { own: ['update'] },
  },
  // The maker's own, a package that comes with the app and works through the maker's service.
  quor: {
    label: 'Vantora agent',
    program: 'quor',
    takesPlugins: true,
    speaksAtOnce: true,
    hasSmallModel: true,
    keepsSessions: true,
    bundled: true,
    signInCommand: '',
    docs: '',
  },
} as const satisfies Record<string, EngineFacts>;

export interface EngineFacts {
  label: string;
  program: string;
  /** It comes with the app: nothing to install, and nobody to sign in but the app's own account. */
  bundled?: true;
  /** It reads the person's own skills, from the folder that this agent has for them. */
  ownSkills?: 'claude' | 'codex';
  /** It lists the skills of a plugin folder by itself, with what each is for. */
  listsSkills?: true;
  /** Before the words, as "/plugin:skill", or within them. Others are told the name that the person wrote. */
  callsSkills?: 'by-command' | 'by-full-name';
  /** It can be handed no folder with skills: they go with the words of the request. */
  loadsNoSkills?: true;
  /** The person may have skills for it, and the app's runs do without them. */
  leavesOwnSkills?: true;
  /** The app's skills reach it as plugins, which may bring tools. */
  takesPlugins?: true;
  /** Its program can stay after a request, and take the next one of the chat. */
  staysForChats?: true;
  /** It sums up a long chat when it is told "/compact". */
  compacts?: true;
  /** It can decide by itself which steps are safe. */
  hasAutoMode?: true;
  /** It tells which model it works with: another than the person chose, when that one is refused. */
  tellsModel?: true;
  /** As it begins, it tells which servers with tools it has. */
  tellsServers?: true;
  /** What it lists among its calls of tools, and is none. */
  notCalls?: readonly string[];
  /** Its command line takes standing instructions; the others read them before the first words. */
  takesRules?: true;
  /** Its tools answer while they still work. */
  streamsTools?: true;
  /** Its models take no tool with a dot in its name. */
  noDotsInNames?: true;
  /** It can use this computer as a person does. */
  drivesComputer?: true;
  /** It tells of itself as soon as it runs: one that stays silent hangs. */
  speaksAtOnce?: true;
  /** It cannot look at its work by itself: the app's check is a part of its turn. */
  checkedByApp?: true;
  /** The maker's service has a small model that works in its name. */
  hasSmallModel?: true;
  /** A conversation can be taken up again by its id. */
  keepsSessions: boolean;
  /** It finds a conversation only from the folder in which it was begun. */
  sessionsByFolder?: true;
  /** It writes its conversations down, in files that can be read. */
  keepsTranscripts?: true;
  /** Asked for it, it tells how much of the person's plan is used, without doing any work. */
  tellsUsage?: true;
  /** Its program can be spoken to by calls, and puts its questions as calls too. */
  worksAsServer?: true;
  /** The app's tools stand in its own settings, once for all that it does. */
  keepsToolEntry?: true;
  /** It can be allowed the one command at which it has stopped. */
  approvesCommands?: true;
  /** It has no mode in which it works without asking, other than doing whatever it wants. */
  fullAccessOnly?: true;
  /** What the person reads on Windows where it asks for full access; a part of a sentence. */
  whyFullAccessOnWindows?: string;
  /** Variables with which it works without anybody signed in. */
  keys?: readonly string[];
  billing?: BillingFacts;
  /** The variable that names the folder with its sign-in, so that there can be several. */
  home?: string;
  /** Ends with code 0, and says who is signed in, when somebody is. */
  statusCommand?: readonly string[];
  signInCommand: string;
  /** The command above needs no terminal: it opens the browser, and prints the page's address or a code. */
  signsInByBrowser?: true;
  /** The browser may show a code that the command waits for. */
  takesSignInCode?: true;
  docs: string;
  install?: InstallFacts;
  update?: {
    /** Arguments with which the program renews itself. */
    own: readonly string[];
    /** It does so in the right way however it was installed. */
    knowsItsSource?: true;
    /** Names under which package managers have it. */
    npm?: string;
    winget?: string;
  };
  /** The oldest version that the app can work with. Of the others their own words tell. */
  minimum?: string;
}

/**
 * Who pays. `login`: the agent's own sign-in. `entered`: a key that the app keeps. `shell`: a key of the person's
 * terminal. `auto`: that key, unless somebody is signed in with a plan.
 */
export type BillingChoice = 'auto' | 'login' | 'entered' | 'shell';

export interface BillingFacts {
  /** The variable that carries a key to the agent. */
  key: string;
  /** The first counts until the person chooses. */
  choices: readonly BillingChoice[];
}

export interface InstallFacts {
  /** For macOS and Linux. */
  script: { url: string; shell: 'bash' | 'sh' };
  /** For PowerShell. */
  windows?: string;
  npm: string;
}

export type EngineId = keyof typeof engineFacts;

/** What in a folder makes Antigravity start programs as it opens it. It has no option against that. */
export const agyStarters = ['.agents', '.agent', '_agents', '_agent'].flatMap((folder) =>
  ['hooks.json', 'mcp_config.json', 'plugins'].map((name) => `${folder}/${name}`),
);

/** Variables that switch off the check with which Claude Code's Auto mode decides. */
export const autoModeBlockers = ['CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC', 'DISABLE_TELEMETRY', 'DO_NOT_TRACK'];

/** What agents answer to the question who is signed in, when nobody is. */
export const signedOutWords =
  /not logged in|logged out|not signed in|no credentials|no authentication information|"loggedIn":\s*false|\b0 credentials/i;

/** How Codex says that somebody is signed in, by what pays then. */
export const codexLogins = [
  { words: /using ChatGPT/i, plan: 'ChatGPT', login: 'chatgpt' },
  { words: /using an API key/i, plan: 'OpenAI API', login: 'api_key' },
];

/** Copilot's service lists its models only for somebody who is signed in. */
export const copilotSignedInWords = /"models":\s*"|successfully listed \d+ models/i;

/** The team in whose name Apple has signed Claude Code; its manual's "Binary integrity". */
export const claudeSigner = 'Anthropic PBC';

/** What installers print when they cannot go on, by what the person can do. `{label}` is the agent's name. */
export const installProblems: { outcome: string; words: RegExp; message: string; byHand?: false }[] = [
  {
    outcome: 'disk-full',
    words: /no space left on device|ENOSPC|not enough (?:disk )?space|disk quota exceeded/i,
    // Whoever can look at the disk tells its place, and what is free there.
    message: 'There isn’t room to install {label}.',
    byHand: false,
  },
  {
    outcome: 'antivirus',
    words: /contains a virus|potentially unwanted software|blocked by your antivirus/i,
    message: 'The virus scanner stopped the installer of {label}.',
  },
  {
    outcome: 'busy',
    words:
      /being used by another process|another (?:process|installation) is (?:currently )?(?:installing|in progress)/i,
    message: 'Another program is using the files of {label}. Close it, then try again.',
  },
  {
    outcome: 'region',
    words: /not available in your (?:country|region)|unsupported (?:country|region)|app unavailable in region/i,
    message: '{label} is not offered where you are. Choose another agent.',
    byHand: false,
  },
  {
    outcome: 'web-page',
    words: /^page title:/,
    message:
      'A web page came instead of the installer, so nothing was installed. A proxy or a sign-in page of your network may be in the way.',
  },
  {
    outcome: 'offline',
    words:
      /could ?n[o']t resolve host|failed to connect|network is unreachable|ENOTFOUND|EAI_AGAIN|ECONNREFUSED|remote name could not be resolved/i,
    message: 'The installer of {label} could not be reached. Check your connection, then try again.',
    byHand: false,
  },
  {
    outcome: 'download-timed-out',
    words: /ETIMEDOUT|operation timed out|connection timed out/i,
    message: 'The download of {label} took too long. Try again when the connection is better.',
  },
  {
    outcome: 'download-dropped',
    words: /ECONNRESET|connection (?:was )?reset|transfer closed|unexpected EOF|recv failure/i,
    message: 'The download of {label} broke off. Try again.',
  },
  {
    outcome: 'no-curl',
    words: /curl: (?:command )?not found|curl.*No such file/i,
    message: 'The installer needs the program curl, which is missing here. Install curl, then try again.',
    byHand: false,
  },
  {
    outcome: 'checksum',
    words: /checksum (?:verification failed|mismatch)|signature (?:verification failed|mismatch)/i,
    message: 'What was downloaded is not what the maker of {label} published, so it was not installed. Try again.',
    byHand: false,
  },
  {
    outcome: 'not-supported',
    words: /unsupported (?:architecture|platform|operating system|os)\b|requires (?:macos|glibc|windows)/i,
    message: '{label} does not run on this computer’s system. Choose another agent.',
    byHand: false,
  },
];

/** Npm and installers name the folder that they may not write to. */
export const deniedWords = /EACCES|EPERM|permission denied|operation not permitted/i;
