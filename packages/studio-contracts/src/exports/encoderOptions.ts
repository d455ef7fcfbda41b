/** "default" is ProRes 422. */
export const PRORES_PROFILES = ['default', 'proxy', 'lt', 'hq', '4444'] as const;

/** What may be asked of the encoder beside format and quality. Bitrates are written as "8M" or "500k". */
export interface EncoderOptions {
  crf?: number;
  videoBitrate?: string;
  keyframeIntervalSeconds?: number;
  maxBitrate?: string;
  bufferSize?: string;
  proresProfile?: (typeof PRORES_PROFILES)[number];
  chromaSubsampling?: '420' | '444';
  /** How often it is repeated; 0 for ever. */
  gifLoop?: number;
  hdrMode?: 'auto' | 'force-hdr' | 'force-sdr';
  /** Both are wishes that change nothing: there is one encoder, and footage reaches the pages without loss. */
  gpu?: boolean;
  videoFrameFormat?: 'auto' | 'jpg' | 'png';
}

/** Those that the command line takes with a value, by its names for them. */
export const ENCODER_FLAGS = {
  crf: 'crf',
  proresProfile: 'prores-profile',
  videoBitrate: 'video-bitrate',
  keyframeIntervalSeconds: 'keyframe-interval',
  maxBitrate: 'max-bitrate',
  bufferSize: 'buffer-size',
  chromaSubsampling: 'chroma-subsampling',
  gifLoop: 'gif-loop',
  videoFrameFormat: 'video-frame-format',
} as const satisfies Partial<Record<keyof EncoderOptions, string>>;
