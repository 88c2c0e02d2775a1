export interface BenchRow {
  work: string;
  measured: string;
  limit: string;
  reached: boolean;
  /** What to hope for on a quiet machine. */
  aim?: string;
}

export function percentile(samples: readonly number[], fraction: number): number {
  const sorted = samples.toSorted((a, b) => a - b);
  return sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * fraction))] ?? Number.NaN;
}

export const median = (samples: readonly number[]) => percentile(samples, 0.5);

/** The median time of the work in milliseconds, after two runs to warm up. */
export async function medianMs(work: (run: number) => unknown, runs = 9): Promise<number> {
  const samples: number[] = [];
  for (let run = 0; run < runs + 2; run++) {
    const start = performance.now();
    await work(run);
    samples.push(performance.now() - start);
  }
  return median(samples.slice(2));
}

/** A row for work that may cost at most `maxRatio` times its baseline. */
export function ratioRow(
  work: string,
  cost: number,
  baseline: number,
  maxRatio: number,
  unit = "ms",
): BenchRow {
  const ratio = cost / baseline;
  return {
    work,
    measured: `${cost.toFixed(1)} ${unit} against ${baseline.toFixed(1)} ${unit} (${ratio.toFixed(2)}×)`,
    limit: `at most ${maxRatio}×`,
    reached: ratio <= maxRatio,
  };
}

export function limitRow(work: string, ms: number, maxMs: number): BenchRow {
  const measured = `${ms.toFixed(1)} ms`;
  return { work, measured, limit: `at most ${maxMs} ms`, reached: ms <= maxMs };
}
