/** The options that real programs take for a run, by their own help. What is not here they refuse, in these words. */
export const runOptions: Record<string, { takes: string; refuses: (option: string) => string }> = {
  claude: {
    takes:
      '--add-dir --allowedTools --append-system-prompt --disallowedTools --effort --include-partial-messages --input-format --mcp-config --model --no-session-persistence --output-format --permission-mode --permission-prompt-tool --permission-prompts --plugin-dir --print --resume --session-id --setting-sources --settings --strict-mcp-config --system-prompt --thinking-display --tools --verbose',
    // Gets the argument as it was typed: for `--colour=red` the name `--colour` is looked up, but
    // the message quotes all of it. This agent ends with 1, the others in this table with 2.
    refuses: (option) => `error: unknown option '${option}'`,
  },
  codex: {
    takes:
      '--add-dir --approve-for-me --config --dangerously-bypass-approvals-and-sandbox --json --model --sandbox --skip-git-repo-check',
    refuses: (option) => `error: unexpected argument '${option}' found`,
  },
  opencode: {
    takes:
      '--agent --auto --dir --format --fork --log-level --model --password --print-logs --session --thinking --variant',
    // Leaves the option out: the answer is the beginning of a help text, so a caller cannot read
    // from it which option was refused.
    refuses: () => 'opencode run [message..]\n\nrun opencode with a message\n\nPositionals:',
  },
  copilot: {
    takes:
      '--add-dir --additional-mcp-config --allow-all --disable-builtin-mcps --model --no-ask-user --no-auto-update --output-format --reasoning-effort --resume',
    refuses: (option) => `error: unexpected argument '${option}' found`,
  },
  qodercli: {
    takes:
      '--add-dir --cwd --mcp-config --model --output-format --permission-mode --reasoning-effort --resume --setting-sources --strict-mcp-config',
    // The same words as for `claude`, but with the exit code 2, so the words alone do not tell the
    // two apart.
    refuses: (option) => `error: unknown option '${option}'`,
  },
  openclaw: {
    takes: '--config --cwd --json --message-file --model --thinking --timeout',
    // An agent without an entry in this table is not checked at all, and takes any option.
    refuses: (option) => `OpenClaw does not recognize option "${option}".`,
  },
};
