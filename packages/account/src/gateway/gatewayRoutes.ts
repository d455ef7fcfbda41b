import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { Caller } from './grants.ts';

/** What agents may buy, as words that follow "Vantora asked to". */
const actions = {
  image: 'make pictures',
  video: 'make clips',
  avatarVideo: 'make a presenter speak',
  avatar: 'make a presenter',
  voice: 'make a voice',
  clone: 'clone a voice',
  speech: 'speak a text',
  revoice: 'speak a recording with another voice',
  music: 'make music',
  sound: 'make sounds',
  transcription: 'write down what is said',
  lipsync: 'match lips to a recording',
  background: 'take off a background',
  brandKit: 'read a brand',
  vision: 'have a picture read',
  translation: 'translate videos',
  cloudRender: 'render a film in the cloud',
} satisfies Partial<Record<keyof typeof paidRoutes, string>>;

const bought = new Map(
  (Object.keys(actions) as (keyof typeof actions)[]).map((kind) => [
    paidRoutes[kind].path as string,
    { kind, action: actions[kind] },
  ]),
);

/** Jobs, their files, and what can be made with; never the person's account, projects or reviews. */
const media =
  /^\/v3\/(?:images|videos|avatars|voices|audio|models|assets|background-removals|brand-kits|video-translations)(?:\/[\w.~-]+)*$/;
const freePosts = /^\/v3\/(?:assets(?:\/direct-uploads)?|.+\/cancel)$/;
const renders = /^\/v3\/vantora\/(?:assets|renders)(?:\/[\w.~-]+)*$/;

export type GatewayRoute = { costs: false; kind: string } | { costs: true; kind: string; action: string };

/** What a request is to the service; nothing for what this caller may not ask. */
export function gatewayRoute(caller: Caller, method: string, path: string): GatewayRoute | undefined {
  const paid = method === 'POST' ? bought.get(path) : undefined;
  const isOfRenders = renders.test(path);
  if (isOfRenders !== Boolean(caller.renders)) return undefined;
  if (paid) return { costs: true, ...paid };
  const isRead = method === 'GET' && media.test(path);
  const isFree = method === 'POST' && media.test(path) && freePosts.test(path);
  return isOfRenders || isRead || isFree ? { costs: false, kind: path.split('/')[2]! } : undefined;
}
