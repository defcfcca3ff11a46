/**
 * What to start so that this program runs again. One that is packed in a single file runs from a folder that vanishes
 * with its process.
 */
export function programFile(): string {
  return process.env.APPIMAGE || process.env.PORTABLE_EXECUTABLE_FILE || process.execPath;
}
