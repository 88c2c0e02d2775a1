import { useEffect, useState } from "react";
import { Text, View } from "react-native";
import { EngineBridge } from "./bridge/EngineBridge";
import { EngineHost } from "./bridge/EngineHost";

export function App() {
  const [status, setStatus] = useState("正在准备文档…");
  const [bridge] = useState(
    () => new EngineBridge({ onReady: () => setStatus("文档引擎已就绪"), onFailure: setStatus }),
  );
  useEffect(() => {
    bridge.start();
    return () => bridge.stop();
  }, [bridge]);

  return (
    <View>
      <Text>{status}</Text>
      <EngineHost bridge={bridge} generation={bridge.engineGeneration} />
    </View>
  );
}
