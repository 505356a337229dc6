/** Test files that are left out on Windows. Outside agents need /bin/sh, Unix-domain sockets and file modes. */
export const UNIX_ONLY_TESTS = [
  'src/main/outside-mcp/idle-exit.test.ts',
  'src/main/outside-mcp/manager.test.ts',
  'src/main/outside-mcp/socket-server.test.ts',
  'e2e/outside-agents.test.ts',
]
