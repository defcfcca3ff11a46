import { expect, test, vi } from 'vitest';
import { newerProgram } from './second-copy';

vi.mock('electron', () => ({}));

const exe = '/opt/selvo/SELVO';
const link = 'plovik://playlist?p=abc';

test.each<[string, unknown, string[], unknown]>([
  ['newer', { version: '2.2.22', exe }, [exe], { file: exe, args: [] }],
  ['newer, opened by a link', { version: '2.2.22', exe }, [exe, '--x', link], { file: exe, args: [link] }],
  [
    'on Windows',
    { version: '3.0.0', exe: 'C:\\Apps\\selvo.exe' },
    [],
    { file: 'C:\\Apps\\selvo.exe', args: [] },
  ],
  [
    'an AppImage',
    { version: '3.0.0', exe, appImage: '/home/me/SELVO-3.AppImage' },
    [],
    { file: '/home/me/SELVO-3.AppImage', args: [] },
  ],
  [
    'a portable program',
    { version: '3.0.0', exe: 'C:\\Temp\\app\\SELVO.exe', appImage: '', portable: 'D:\\SELVO-3-portable.exe' },
    [],
    { file: 'D:\\SELVO-3-portable.exe', args: [] },
  ],
  ['the same version', { version: '2.2.3', exe }, [exe, link], null],
  ['an older one', { version: '2.2.2', exe }, [], null],
  ['no release', { version: '2.3', exe }, [], null],
  ['another program', { version: '3.0.0', exe: '/usr/bin/node' }, [], null],
  ['a copy that tells nothing', undefined, [], null],
])('a second copy, %s', (_, data, argv, program) => {
  const found = newerProgram(data, argv, '2.2.3');
  expect(found && { file: found.file, args: found.args }).toEqual(program);
});
