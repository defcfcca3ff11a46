import { app } from 'electron';

/** Figures on the console for people who develop or measure; their timers never keep the process alive. */
export function startDebugOutput(env = process.env): void {
  if (env.PLOVIK_DEBUG === '1') {
    void printGraphics();
    setInterval(printProcessors, 5000).unref();
  }
  if (env.PLOVIK_METRICS === '1') setInterval(printMetrics, metricsInterval(env.PLOVIK_METRICS_MS)).unref();
}

function metricsInterval(text = ''): number {
  return Math.max(1000, Number.parseInt(text, 10) || 5000);
}

async function printGraphics(): Promise<void> {
  console.log('[gpu] features', JSON.stringify(app.getGPUFeatureStatus()));
  const info = await app.getGPUInfo('basic').catch(() => null);
  if (info) console.log('[gpu] info', JSON.stringify(info));
}

function printProcessors(): void {
  const entries = app.getAppMetrics().map(({ type, cpu }) => `${type}:${Math.round(cpu.percentCPUUsage)}%`);
  console.log('[cpu]', entries.join('  '));
}

function printMetrics(): void {
  const mib = (bytes: number) => Math.round(bytes / 2 ** 20);
  const { heapUsed, heapTotal, external, rss } = process.memoryUsage();
  const main = { heapMB: mib(heapUsed), heapTotalMB: mib(heapTotal), extMB: mib(external), rssMB: mib(rss) };
  const procs = app.getAppMetrics().map(({ pid, type, serviceName, cpu, memory }) => ({
    pid,
    type: serviceName ? `${type}:${serviceName}` : type,
    cpu: Math.round(cpu.percentCPUUsage * 10) / 10,
    ws: memory.workingSetSize,
    priv: memory.privateBytes ?? 0,
  }));
  console.log('[metrics]', JSON.stringify({ t: Date.now(), main, procs }));
}
