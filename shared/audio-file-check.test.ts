import { expect, test } from 'vitest';
import { audioProblem } from './audio-file-check';

const MP3 = 'ID3\x04\0\0\0\0\0\0\0\0';

test.each([
  ['Song.MP3', 1, MP3, null],
  ['song.flac', 1, MP3, null],
  ['song.mp3', 1, '\xff\xfb\x90\0\0\0\0\0\0\0\0\0', null],
  ['song.mp3', 1, '\xff\xd8\xff\xe0\0\x10JFIF\0\x01', 'not_audio'],
  ['song.mp3', 1, '\x89PNG\r\n\x1a\n\0\0\0\r', 'not_audio'],
  ['song.wav', 1, 'RIFF\0\0\0\0WAVE', null],
  ['song.wav', 1, 'RIFF\0\0\0\0WEBP', 'not_audio'],
  ['song.m4a', 1, '\0\0\0\x20ftypM4A ', null],
  ['song.webm', 1, '\x1a\x45\xdf\xa3\0\0\0\0\0\0\0\0', null],
  ['song.mp3', 3, 'ID3', 'not_audio'],
  ['song.mp3', 0, '', 'empty'],
  ['song.mp3', 500_000_000, MP3, null],
  ['song.mp3', 500_000_001, MP3, 'too_big'],
  ['song.txt', 0, '', 'format'],
  ['mp3', 1, MP3, 'format'],
])('%s of %d bytes', (name, size, head, problem) => {
  expect(audioProblem({ name, size, head: Buffer.from(head, 'latin1') })).toBe(problem);
});
