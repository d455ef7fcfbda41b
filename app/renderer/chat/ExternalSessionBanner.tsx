/*
 * Shows the news of an agent session outside the app, as long as it concerns the open project. The
 * desktop bridge pushes each status, the effect keeps the latest one for this path, and the
 * session inside is parsed leniently before its name and messages are drawn.
 */
import type { ExternalSession } from '@vantora/studio-contracts/agents/engineList.ts';
import { useEffect, useState } from 'react';
import { z } from 'zod';
import { useFilm } from '../studio/FilmContext.ts';

/**
 * A bad name alone falls back to 'Codex'. One message without a text string fails the whole
 * object, so then both the name and the other messages give way to the outer fallback.
 */
const told = z
  .object({
    name: z.string().catch('Codex'),
    messages: z.array(z.object({ text: z.string(), kind: z.string().optional() })),
  })
  .catch({ name: 'Codex', messages: [] });

/** An agent that was started in a terminal works in this project, or has. */
export function ExternalSessionBanner() {
  const { path } = useFilm();
  const [status, setStatus] = useState<ExternalSession>();
  useEffect(() => desktop.agent.onExternalSession((news) => news.projectPath === path && setStatus(news)), [path]);
  // Nothing is drawn before the first news or while idle. Any state other than 'active' is worded
  // as finished.
  if (!status || status.state === 'idle') return null;
  const { name, messages } = told.parse(status.session);
  const isLive = status.state === 'active';
  return (
    <section
      data-external-session={status.state}
      className="mx-2 mb-1 flex-none rounded-panel bg-raised px-3 py-2 text-tool"
    >
      <header className="flex items-center justify-between gap-3">
        <h2 className="font-strong text-ink">
          {isLive ? `${name} is working in this project` : `${name} finished in this project`}
        </h2>
        <span
          className={`rounded-control px-1.5 text-micro ${isLive ? 'bg-waiting-soft text-waiting' : 'bg-hover text-ink-3'}`}
        >
          {isLive ? 'Live' : 'Ended'}
        </span>
      </header>
      <p className="text-ink-3">
        {isLive
          ? 'New Vantora changes wait until the terminal run finishes.'
          : 'The terminal transcript is kept here for context.'}
      </p>
      <ol data-external-transcript className="flex max-h-[260px] flex-col gap-1.5 overflow-y-auto not-empty:mt-2">
        {messages.map(({ text, kind }, at) => (
          <li
            key={at}
            className={`wrap-anywhere whitespace-pre-wrap ${kind === 'user' ? 'font-strong text-ink' : 'text-ink-2'}`}
          >
            {text}
          </li>
        ))}
      </ol>
    </section>
  );
}
