/** What the maker's service makes for money, by the word that pages know it by: the route, and the plan's word for it. */
export const paidRoutes = {
  image: { path: '/v3/images', feature: 'image' },
  video: { path: '/v3/models/videos', feature: 'video' },
  avatarVideo: { path: '/v3/videos', feature: 'avatar_video' },
  avatar: { path: '/v3/avatars', feature: 'avatar' },
  voice: { path: '/v3/voices', feature: 'voice' },
  clone: { path: '/v3/models/audio/voices', feature: 'voice' },
  speech: { path: '/v3/voices/speech', feature: 'speech' },
  revoice: { path: '/v3/models/audio/sts', feature: 'speech' },
  music: { path: '/v3/audio/music', feature: 'sound' },
  sound: { path: '/v3/audio/sounds', feature: 'sound' },
  transcription: { path: '/v3/audio/transcriptions', feature: 'transcription' },
  lipsync: { path: '/v3/lipsyncs', feature: 'lipsync' },
  background: { path: '/v3/background-removals', feature: 'background' },
  brandKit: { path: '/v3/brand-kits', feature: 'brand_kit' },
  agent: { path: '/v1/agent/messages', feature: 'agent' },
  vision: { path: '/v1/messages', feature: 'vision' },
  reading: { path: '/v3/models/video-readings', feature: 'vision' },
  translation: { path: '/v3/video-translations', feature: 'translation' },
  cloudRender: { path: '/v3/vantora/renders', feature: 'cloud_render' },
  /** Films that are remade after another one: takes, pictures and voices. */
  omniRef: { path: undefined, feature: ['video', 'image', 'speech'] },
} as const satisfies Record<string, { path: string | undefined; feature: string | readonly string[] }>;

export type PaidRoute = keyof typeof paidRoutes;
