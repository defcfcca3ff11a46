import { expect, test } from 'vitest';
import { codeIn, installerIn } from './install-guide';

test.each([
  ['[ZoneTransfer]\r\nZoneId=3\r\nHostUrl=https://selvo.example/telecharger/a?tuto=123456\r\n', '123456'],
  ['ReferrerUrl=https://selvo.example/telecharger/a?x=1&tuto=654321&y=2\nHostUrl=about:internet', '654321'],
  ['HostUrl=https://selvo.example/a?tuto=12345', null],
  ['HostUrl=https://selvo.example/a?tuto=1234567', null],
  ['Other=https://selvo.example/a?tuto=123456', null],
  ['', null],
])('the code in %j', (record, code) => {
  expect(codeIn(record)).toBe(code);
});

test.each<[string, BufferEncoding, string | null]>([
  ['\uFEFFC:\\Users\\Zoé\\SELVO Setup.exe\r\n', 'utf16le', 'C:\\Users\\Zoé\\SELVO Setup.exe'],
  ['C:\\SELVO.EXE', 'utf8', 'C:\\SELVO.EXE'],
  ['\\\\server\\share\\SELVO.exe', 'utf8', null],
  ['C:\\a.exe:stream.exe', 'utf8', null],
  ['C:\\notes.txt', 'utf8', null],
])('the installer in %j (%s)', (text, encoding, path) => {
  expect(installerIn(Buffer.from(text, encoding))).toBe(path);
});
