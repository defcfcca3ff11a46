const VIDEO_ID = /^[\w-]{11}$/;
/** The ids of chart songs ("dz_67238730") and album songs ("302127_1_14") can have a video id's very shape. */
const CATALOGUE_ID = /^(?:(?:dz|am)_\d+|\d+_\d+_\d+)$/;

/** Whether this names a YouTube video. */
export function isVideoId(value: unknown): value is string {
  return typeof value === 'string' && VIDEO_ID.test(value) && !CATALOGUE_ID.test(value);
}
