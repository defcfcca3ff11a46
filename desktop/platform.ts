/** The system that this program really runs on: it decides where the browser lies, and how things are opened. */
export const machine = process.platform;

/** `SELVO_PLATFORM=darwin` has the application behave as it does on macOS, wherever it runs. */
const { SELVO_PLATFORM } = process.env;
if (SELVO_PLATFORM) Object.defineProperty(process, 'platform', { value: SELVO_PLATFORM });
