/** How a real coding agent comes here, and how it is told of the scripted model. */
export interface RealProgram {
  /** Pinned, from the npm registry. */
  packages: string[];
  /** For a program that wants a newer Node than the app does: the one that came with it runs this file. */
  entry?: string;
  /** `model`: the model's address. */
  env?: (model: string) => Record<string, string>;
  /** In the person's home folder. */
  files?: (model: string) => Record<string, object | string>;
  /** It works only for who has an account with its maker, so it cannot be given the scripted model. */
  needsAccount?: true;
}

const one = { id: 'one', name: 'One', contextWindow: 200_000, maxTokens: 8000 };

export const realPrograms: Record<string, RealProgram> = {
  claude: {
    packages: ['@anthropic-ai/claude-code@2.1.358'],
    // As root it gives full access only where it is told that nothing can be broken.
    env: (model) => ({ ANTHROPIC_BASE_URL: model, ANTHROPIC_API_KEY: 'scripted-key', IS_SANDBOX: '1' }),
  },
  codex: {
    packages: ['@openai/codex@0.177.3'],
    env: () => ({ SCRIPTED_KEY: 'scripted-key' }),
    files: (model) => ({
      '.codex/config.toml': `model = "scripted"
model_provider = "scripted"
[model_providers.scripted]
name = "Scripted"
base_url = "${model}/v1"
wire_api = "responses"
env_key = "SCRIPTED_KEY"
request_max_retries = 1
stream_max_retries = 1
`,
    }),
  },
  opencode: {
    packages: ['opencode-ai@1.19.5'],
    // Without a network it would wait for a list of everybody's models.
    env: () => ({ OPENCODE_DISABLE_MODELS_FETCH: '1' }),
    files: (model) => ({
      '.config/opencode/opencode.json': {
        model: 'scripted/one',
        small_model: 'scripted/one',
        provider: {
          scripted: {
            npm: '@ai-sdk/openai-compatible',
            options: { baseURL: `${model}/v1`, apiKey: 'scripted-key' },
            models: { one: { name: 'One' } },
          },
        },
      },
    }),
  },
  copilot: {
    packages: ['@github/copilot@1.0.102'],
    env: (model) => ({
      COPILOT_PROVIDER_BASE_URL: `${model}/v1`,
      COPILOT_PROVIDER_API_KEY: 'scripted-key',
      COPILOT_MODEL: 'one',
      COPILOT_OFFLINE: 'true',
    }),
  },
  openclaw: {
    packages: ['openclaw@2026.9.6'],
    entry: 'node_modules/openclaw/openclaw.mjs',
    files: (model) => ({
      '.openclaw/openclaw.json': {
        models: {
          providers: {
            scripted: { baseUrl: `${model}/v1`, apiKey: 'scripted-key', api: 'openai-completions', models: [one] },
          },
        },
        agents: { defaults: { model: { primary: 'scripted/one' } } },
      },
    }),
  },
  qoder: { packages: ['@qoder-ai/qodercli@1.1.52'], needsAccount: true },
};

/** Runs the programs that have an `entry`. */
export const newerNode = 'node@26.15.1';
