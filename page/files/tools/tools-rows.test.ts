import { expect, test } from 'vitest';
import type { ToolsProgress, ToolsStatus } from '../../../shared/api';
import { isReady, missingTools, toolStates } from './tools-rows';

const status = (ytDlp: boolean, ffmpeg: boolean, progress: Partial<ToolsProgress> = {}): ToolsStatus => ({
  ytDlp,
  ffmpeg,
  ffmpegOptional: false,
  progress: { status: 'idle', tool: '', percent: 0, error: '', ...progress },
});

test.each([
  ['before any install', status(false, true), 'pending done'],
  [
    'while yt-dlp downloads',
    status(false, true, { status: 'downloading', tool: 'yt-dlp' }),
    'downloading pending',
  ],
  [
    'while ffmpeg downloads',
    status(true, false, { status: 'downloading', tool: 'ffmpeg' }),
    'done downloading',
  ],
  ['between the two', status(false, false, { status: 'downloading' }), 'pending pending'],
  ['after ffmpeg failed', status(true, false, { status: 'error', tool: 'ffmpeg' }), 'done error'],
  ['after an install that never began', status(false, true, { status: 'error' }), 'error done'],
  ['after an install', status(true, true, { status: 'done', tool: 'ffmpeg' }), 'done done'],
  [
    'after yt-dlp was taken away again',
    status(false, true, { status: 'done', tool: 'ffmpeg' }),
    'pending done',
  ],
  ['without a need for ffmpeg', { ...status(true, false), ffmpegOptional: true }, 'done optional'],
])('%s', (_, answer, states) => {
  const { 'yt-dlp': ytDlp, ffmpeg } = toolStates(answer);
  expect(`${ytDlp} ${ffmpeg}`).toBe(states);
});

test('an optional program is never missing', () => {
  expect(missingTools(status(false, false))).toEqual(['yt-dlp', 'ffmpeg']);
  const mac = { ...status(false, false), ffmpegOptional: true };
  expect(missingTools(mac)).toEqual(['yt-dlp']);
  expect(isReady(mac)).toBe(false);
  expect(isReady({ ...mac, ytDlp: true })).toBe(true);
});
