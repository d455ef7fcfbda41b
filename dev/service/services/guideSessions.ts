/*
 * Plays a guide that talks with the members of a workspace and can offer a colour for one of their
 * brand kits. A message is posted first, a ticket is then fetched, and the stream opened with that
 * ticket replays the messages and reacts to the last one. An offer made there waits in memory
 * until it is kept, and only then is the kit changed.
 */
import type { Context } from 'hono';
import { streamSSE } from 'hono/streaming';
import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { secret, type Account } from '../accounts.ts';
import type { House } from '../house.ts';
import { refused } from '../purses.ts';

interface Offer {
  proposal_id: string;
  change: { brand_kit_id: string; kit_name: string; summary: string };
  caused_by: string[];
  /**
   * Held apart from the change so that it can be used when the offer is kept. The list of
   * proposals and the event in the stream leave it out.
   */
  hex: string;
}

/**
 * Zibbo in a workspace's own session. A colour such as "#0a7d6c" and the name of a kit in the words make it offer that
 * colour for the kit; "say nothing" keeps it quiet; to all else it answers.
 */
export function install({ account, app, brandKits: kits }: House): void {
  const messages = new Map<string, { id: string; text: string }[]>();
  const tickets = new Map<string, Account>();
  const offers = new Map<string, Offer>();
  const saidIn = (session: string) => messages.get(session) ?? [];
  const ofSession = (context: Context) => {
    const own = account(context);
    // The session id follows from the workspace, so a workspace has one session, and an id made
    // from another workspace is refused.
    if (context.req.param('id') !== `guide-${own.space.space_id}`)
      throw refused(404, 'session_not_found', 'There is no such session.');
    return own;
  };

  app.post('/v1/sessions', (context) => context.json({ session_id: `guide-${account(context).space.space_id}` }));
  app.get('/v1/sessions/:id/proposals', (context) => {
    ofSession(context);
    return context.json({ offers: [...offers.values()].map(({ hex: _hex, ...offer }) => offer) });
  });
  app.post('/v1/sessions/:id/messages', async (context) => {
    ofSession(context);
    const { text } = await context.req.json<{ text: string }>();
    const message = { id: randomUUID(), text };
    const id = context.req.param('id');
    messages.set(id, [...saidIn(id), message]);
    return context.json({ message_id: message.id });
  });
  app.post('/v1/sessions/:id/enter', (context) => {
    const ticket = secret();
    // The ticket remembers the account, so the stream can be opened without signing in again.
    tickets.set(ticket, ofSession(context));
    return context.json({ stream_url: `/v1/sessions/${context.req.param('id')}/stream`, ticket });
  });

  app.get('/v1/sessions/:id/stream', (context) => {
    const ticket = /^SnipfoldTicket (.+)$/.exec(context.req.header('authorization') ?? '')?.[1] ?? '';
    const own = tickets.get(ticket);
    // Deleting is also the test: it gives false for an unknown ticket. The ticket is gone before
    // the stream begins, so each one opens a single stream.
    if (!tickets.delete(ticket) || !own) throw refused(401, 'ticket', 'This ticket was used, or is none.');
    const said = saidIn(context.req.param('id'));
    return streamSSE(context, async (stream) => {
      const tell = (type: string, data: object) => stream.writeSSE({ data: JSON.stringify({ type, data }) });
      for (const { id, text } of said) await tell('message', { role: 'user', message_id: id, text });
      // Earlier messages are only replayed, and this one decides the reaction. It relies on a
      // message having been posted before the stream is opened.
      const { id, text } = said.at(-1)!;
      await tell('agent.status', { busy: true });
      await wait(50);
      const hex = /#[\da-f]{6}/i.exec(text)?.[0];
      // The case of letters does not matter, and if the words hold several names, the first kit in
      // the list is taken.
      const kit = kits.list(own).kits.find(({ name }) => text.toLowerCase().includes(name.toLowerCase()));
      if (hex && kit) {
        const change = { brand_kit_id: kit.brand_kit_id, kit_name: kit.name, summary: `Add the color ${hex}?` };
        const offer = { proposal_id: randomUUID(), change, caused_by: [id] };
        offers.set(offer.proposal_id, { ...offer, hex });
        await tell('kit_change.proposed', offer);
      } else if (!text.includes('say nothing')) {
        const answer = { role: 'agent', lane: 'client', message_id: randomUUID(), kind: 'answer' };
        await tell('message', { ...answer, text: `There are ${kits.list(own).kits.length} brand kits.` });
      }
      await tell('agent.status', { busy: false });
    });
  });

  app.post('/v1/kit-change-proposals/:id/keep', (context) => {
    const offer = offers.get(context.req.param('id'));
    if (!offer) throw refused(410, 'kit_change_proposal_gone', 'This change is no longer waiting.');
    const { brand_kit_id: kitId, kit_name: target } = offer.change;
    // No revision is expected here, because the offer does not record which one it was made for.
    kits.change(account(context), kitId, undefined, ({ doc }) => {
      // A kit without a spec or without colours gets them on the way, so the colour can be added
      // to an empty document too.
      ((doc.spec ??= {}).colors ??= []).push({ name: `Color ${offer.hex}`, hex: offer.hex, owner_added: true });
    });
    // Taken away only after the change went through: if that throws, the offer is still waiting.
    // Keeping it a second time is refused as gone.
    offers.delete(offer.proposal_id);
    return context.json({ outcome: 'applied', target });
  });
}
