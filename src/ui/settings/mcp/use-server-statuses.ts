import { useCallback, useEffect, useRef, useState } from "react";
import type { McpServerStatus } from "../../../shared/settings/mcp-servers.ts";

type Statuses = readonly McpServerStatus[];

/**
 * The statuses of the servers in a scope. Every operation on a server returns them afresh, and the latest
 * result wins.
 */
export function useServerStatuses(projectPath: string | undefined) {
  const [statuses, setStatuses] = useState<Statuses>([]);
  const [isLoading, setIsLoading] = useState(true);
  const latest = useRef(0);

  /** A result of `undefined` keeps the previous list. */
  const follow = useCallback(async (request: Promise<Statuses | undefined>) => {
    const call = ++latest.current;
    setIsLoading(true);
    try {
      const answer = await request;
      if (answer && call === latest.current) setStatuses(answer);
    } finally {
      if (call === latest.current) setIsLoading(false);
    }
  }, []);
  const reload = useCallback(() => follow(window.orvane.mcpStatuses(projectPath)), [follow, projectPath]);
  useEffect(() => void reload(), [reload]);
  return { statuses, isLoading, follow, reload };
}
