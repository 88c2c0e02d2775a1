export interface BenchRow {
  work: string;
  measured: string;
  limit: string;
  reached: boolean;
}

export function percentile(samples: readonly number[], fraction: number): number {
  const sorted = samples.toSorted((a, b) => a - b);
  return sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * fraction))] ?? Number.NaN;
}

/** The median time of the work in milliseconds, after two runs to warm up. */
export async function medianMs(work: (run: number) => unknown, runs = 9): Promise<number> {
  const samples: number[] = [];
  for (let run = 0; run < runs + 2; run++) {
    const start = performance.now();
    await work(run);
    samples.push(performance.now() - start);
  }
  return percentile(samples.slice(2), 0.5);
}

/** A row for work that may cost at most `maxRatio` times its baseline. */
export function ratioRow(work: string, ms: number, baselineMs: number, maxRatio: number): BenchRow {
  const ratio = ms / baselineMs;
  return {
    work,
    measured: `${ms.toFixed(1)} ms against ${baselineMs.toFixed(1)} ms (${ratio.toFixed(2)}×)`,
    limit: `at most ${maxRatio}×`,
    reached: ratio <= maxRatio,
  };
}
