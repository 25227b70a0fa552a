import type { Server } from '../server'

export function createDemoTeam(server: Server): void {
  void server
}
