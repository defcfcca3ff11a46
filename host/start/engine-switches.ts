export type Switch = [name: string, value?: string];

/** How the engine is set up; what differs by system comes first. */
export function engineSwitches(platform = process.platform, env = process.env): Switch[] {
  // The keyboard's media keys and the system's now-playing controls reach the pages.
  const mediaFeatures = ['HardwareMediaKeyHandling', 'MediaSessionService'];
  const linuxFeatures = ['WaylandWindowDecorations', 'UseOzonePlatform', 'WaylandFractionalScaleV1'];
  const features = platform === 'linux' ? [...linuxFeatures, ...mediaFeatures] : mediaFeatures;
  return [
    ...systemSwitches(platform, env),
    ['enable-features', features.join(',')],
    // A song starts after a lookup that ends long after the click.
    ['autoplay-policy', 'no-user-gesture-required'],
    // Else the pages' storage reaches the disk up to a minute late, and a crash takes the last likes with it.
    ['enable-aggressive-domstorage-flushing'],
    ['ignore-gpu-blocklist'],
    ['enable-gpu-rasterization'],
    ['enable-zero-copy'],
    ['renderer-process-limit', '1'],
    ['disable-component-update'],
    ['disable-background-networking'],
    ['disable-domain-reliability'],
    ['disable-sync'],
    ['disable-speech-api'],
  ];
}

function systemSwitches(platform: NodeJS.Platform, env: NodeJS.ProcessEnv): Switch[] {
  if (platform === 'win32') return [['disable-features', 'CalculateNativeWinOcclusion']];
  if (platform !== 'linux') return [];
  const gpuBuffers: Switch[] = [
    ['disable-gpu-memory-buffer-video-frames'],
    ['disable-gpu-memory-buffer-compositor-resources'],
  ];
  return [
    ['ozone-platform-hint', 'auto'],
    ['disable-features', 'Vulkan,AudioServiceOutOfProcess'],
    ...(env.PLOVIK_SKIP_GPU_BUFFER_FLAGS === '1' ? [] : gpuBuffers),
  ];
}

/** Switches for a development run, as "name=value;name". */
export function parseSwitches(text = ''): Switch[] {
  return text
    .split(';')
    .map((entry) => entry.trim())
    .filter(Boolean)
    .map((entry) => {
      const equals = entry.indexOf('=');
      return equals > 0 ? [entry.slice(0, equals), entry.slice(equals + 1)] : [entry];
    });
}
