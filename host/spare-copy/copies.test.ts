import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { BOTH_DAMAGED, SpareCopies } from './copies';

const copy = (number: number, songs = 'songs') => ({ storage: 'a', number, texts: { list: songs } });

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'copies-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

async function keep(...numbers: number[]) {
  const folder = newFolder();
  const copies = new SpareCopies(folder);
  for (const number of numbers) await copies.write(copy(number));
  const fileOf = (number: number) =>
    readdirSync(folder)
      .map((name) => join(folder, name))
      .find((file) => readFileSync(file, 'utf8').includes(`"number":${number}`)) as string;
  return { folder, copies, fileOf };
}

test('the two newest copies are there, also for another run', async () => {
  const { folder, copies } = await keep(1, 2, 3);
  copies.writeAtOnce(copy(4));
  const later = new SpareCopies(folder);
  expect(later.newest().copy).toEqual(copy(4));
  expect(later.newest(({ number }) => number < 4).copy).toEqual(copy(3));
  expect(readdirSync(folder)).toHaveLength(2);
  expect(new SpareCopies(join(folder, 'nowhere')).newest()).toEqual({ copy: null });
});

test.each<[string, (file: string) => void]>([
  ['cut off in mid-write', (file) => writeFileSync(file, '{"storage":"a","number":3', { flag: 'r+' })],
  ['shortened', (file) => truncateSync(file, 120)],
  ['changed', (file) => writeFileSync(file, readFileSync(file, 'utf8').replace('songs', 'noise'))],
  ['emptied', (file) => truncateSync(file)],
])('a newest copy that was %s gives way to the one before, and is written over next', async (_, damage) => {
  const { folder, fileOf } = await keep(1, 2);
  damage(fileOf(2));
  const later = new SpareCopies(folder);
  expect(later.newest().copy).toEqual(copy(1));
  await later.write(copy(3));
  const last = new SpareCopies(folder);
  expect(last.newest().copy).toEqual(copy(3));
  expect(last.newest(({ number }) => number < 3).copy).toEqual(copy(1));
});

test('a library whose copies are both damaged is told from a new one', async () => {
  const { folder, fileOf } = await keep(1, 2);
  const files = [1, 2].map(fileOf);
  truncateSync(files[0] as string, 90);
  expect(new SpareCopies(folder).newest().problem).toBeUndefined();
  truncateSync(files[1] as string, 120);
  expect(new SpareCopies(folder).newest()).toEqual({ copy: null, problem: BOTH_DAMAGED });

  const begun = newFolder();
  writeFileSync(join(begun, 'library-1.copy'), '{"storage":"a","num');
  expect(new SpareCopies(begun).newest()).toEqual({ copy: null });
});

test('a copy that can’t be read just now is told from one that isn’t there', async () => {
  const { folder, fileOf } = await keep(1, 2);
  const file = fileOf(2);
  renameSync(file, `${file}.away`);
  mkdirSync(file);
  const { copy: found, problem } = new SpareCopies(folder).newest();
  expect(found).toEqual(copy(1));
  expect(problem).toBeInstanceOf(Error);
});

test('the last copy is written again where it was begun, and the one before stays whole', async () => {
  const { copies, fileOf } = await keep(1, 2);
  const before = readFileSync(fileOf(2));
  const last = copy(3);
  const writing = copies.write(last);
  copies.writeAtOnce(last);
  expect(readFileSync(fileOf(2))).toEqual(before);
  expect(copies.newest().copy).toEqual(last);
  await writing;
  expect(copies.newest().copy).toEqual(last);
});

test('a copy takes the room that is there already, and nothing older shows behind it', async () => {
  const { folder, copies } = await keep(1);
  const files = readdirSync(folder).map((name) => join(folder, name));
  const sizes = () => files.map((file) => statSync(file).size);
  const before = sizes();
  for (const number of [2, 3]) copies.writeAtOnce(copy(number, 'deleted'.repeat(8000)));
  for (const number of [4, 5]) copies.writeAtOnce(copy(number));
  expect(sizes()).toEqual(before);
  expect(files.map((file) => readFileSync(file, 'utf8')).join()).not.toContain('deleted');
});
