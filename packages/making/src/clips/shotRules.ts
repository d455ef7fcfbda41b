import { isChained, longestPiece } from '@vantora/studio-contracts/making/clipChain.ts';
import type { VideoRequest } from '@vantora/studio-contracts/making/creations.ts';
import { type VideoModelId, videoModels } from '@vantora/studio-contracts/making/videoModels.data.ts';
import { type CameraMove, cameraMoves, type Look, looks, targetMoves } from './shots.data.ts';

type Answer = { answer: string };

export const promptModes = ['turbo', 'quality', 'disabled'] as const;
type PromptMode = (typeof promptModes)[number];

interface Shot extends Omit<VideoRequest, 'prompt_enhancement'> {
  prompt_enhancement?: PromptMode | undefined;
  camera?: CameraMove | undefined;
  camera_target?: string | undefined;
  look?: Look | undefined;
}

/** Whether a move can be had with the rest of a wish; else the sentence for the agent. */
function cameraRefusal(camera: CameraMove, wish: VideoRequest): string | undefined {
  if (wish.finish_2k !== undefined)
    return "A 2k finish replays the clip's stored request, camera included; leave camera out.";
  if (!isChained(wish) || camera === 'static') return undefined;
  const longest = wish.references?.length ? longestPiece : videoModels['zentrik-tessel-1'].max;
  return `${/^[aeiou]/.test(camera) ? 'An' : 'A'} ${camera} runs inside one clip, so over a long clip it would start again at every piece. Make it as a single clip of up to ${longest} s, or use camera "static".`;
}

/** The camera's words stand after what each stretch of the clip shows. */
export function withCamera({
  camera,
  ...wish
}: VideoRequest & { camera?: CameraMove | undefined }): VideoRequest | Answer {
  if (camera === undefined) return wish;
  const refused = cameraRefusal(camera, wish);
  if (refused) return { answer: refused };
  const { duration = 5, prompt, segments } = wish;
  const move = cameraMoves[camera](duration);
  return {
    ...wish,
    prompt: `${prompt} ${move}`,
    ...(segments && { segments: segments.map((one) => ({ ...one, prompt: `${one.prompt} ${move}` })) }),
  };
}

/** How freely the service rewrites the prompt, in the word of the model; nothing for one that never does. */
export function promptMode(model: VideoModelId | undefined, how: PromptMode | undefined): Partial<VideoRequest> {
  if (how === undefined || model === 'seedance-2.5') return {};
  if (model === 'minimax-h3-max') return { prompt_expansion_mode: how === 'turbo' ? 'balanced' : how };
  return { prompt_enhancement: how };
}

/** One take with a tested camera and a tested look, as it is ordered. */
export function shotRequest({
  camera,
  camera_target: wished,
  look,
  prompt_enhancement: how,
  ...wish
}: Shot): VideoRequest | Answer {
  const { duration = 5, model, prompt } = wish;
  const target = wished?.trim();
  if (!prompt.trim()) return { answer: 'Give a prompt.' };
  const longest = Math.min(longestPiece, videoModels[model ?? 'zentrik-tessel-1'].max);
  if (duration > longest)
    return {
      answer: `A shot is one take of at most ${longest} s, so its camera and look do not start again partway. Ask for ${longest} s or less, or use video.generate with segments.`,
    };
  if (target && !targetMoves.some((one) => one === camera))
    return {
      answer: 'camera_target is only for whip-pan and crash-zoom: where the whip lands, what the zoom closes on.',
    };
  const words = [prompt.trim(), camera && cameraMoves[camera](duration, target || undefined), look && looks[look]];
  return {
    ...wish,
    duration,
    shot: { prompt: prompt.trim(), camera, camera_target: target, look },
    prompt: words.filter(Boolean).join(' '),
    // Rewritten, the tested words would be others.
    ...promptMode(model, how ?? 'disabled'),
  };
}
