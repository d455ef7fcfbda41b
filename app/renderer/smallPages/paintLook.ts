import '../page.css';

interface Look {
  chrome: string;
  agent?: { body?: string; size?: number };
}

/** The small windows have no store of their own: the main process hands them the person's looks. */
export function paintLook(look: object): void {
  const { chrome, agent } = look as Look;
  const { dataset, style } = document.documentElement;
  dataset.chrome = chrome;
  if (agent?.body) style.setProperty('--agent', agent.body);
  if (agent?.size) style.setProperty('--agent-size', String(agent.size));
}
