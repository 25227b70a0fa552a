export interface MountedLineChart {
  destroy(): void
  setSize(size: { width: number; height: number }): void
}

export const mountMobileLineCharts = (_scope: HTMLElement): MountedLineChart[] => []
export const resetMobileChartPayloads = (): void => {}
