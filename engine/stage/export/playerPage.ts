// What every exported player carries. It runs in other people's browsers, apart from this bundle.
import { SLIDE } from "@velmora/format";

/**
 * Width and height are those of the waves' own coordinates and become the viewBox. The values are
 * read once, when the module loads, and everything below is a finished string that is the same for
 * each export.
 */
const { paths, width, height, opacity } = SLIDE.waves;
/**
 * The waves are used as a mask and not as a visible image: the stylesheet fills a strip above the
 * navigation bar with the accent colour and lets it through where these paths are. The colour thus
 * follows the theme of the current scene, and the fill opacity here sets how strong it looks.
 * Without a kept aspect ratio the waves stretch to the full strip. The namespace is required
 * because the SVG is loaded on its own from a data address, and it is percent-encoded there so
 * that its quotes and angle brackets don't break the CSS.
 */
const WAVES = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" preserveAspectRatio="none" fill-opacity="${opacity}">${paths.map((d) => `<path d="${d}"/>`).join("")}</svg>`;

/**
 * Most sizes are in rem, so the root font size scales the slide: a window of 1280 by 720 gives
 * min(25.6, 24.48) = 24.48px, within the limits of 16 and 40. Colours come from custom properties
 * that the script puts on the body. The flexible space before and after the scene splits the spare
 * height as the PDF does. Waiting cards are made invisible but keep their place, so nothing moves
 * when they appear. The class names are shared with the HTML writer and the script, and have to
 * change together.
 */
export const PLAYER_STYLE = `
*{box-sizing:border-box;margin:0}
[hidden]{display:none!important}
html{font-size:clamp(16px,min(2vw,3.4vh),40px)}
body{display:flex;flex-direction:column;height:100vh;height:100dvh;background:var(--background);color:var(--ink);font-family:system-ui,"PingFang SC","Microsoft YaHei","Noto Sans SC",sans-serif;overflow-wrap:anywhere}
main{flex:1;display:flex;flex-direction:column;overflow:auto;padding:1rem max(1rem,6vw)}
main::before{content:"";flex:${SLIDE.spaceAbove}}main::after{content:"";flex:${1 - SLIDE.spaceAbove}}
nav::before{content:"";position:absolute;z-index:-1;left:0;right:0;bottom:100%;height:16vh;background:var(--accent);mask:url("data:image/svg+xml,${encodeURIComponent(WAVES)}") 0 0/100% 100%}
@supports not (mask-size:100%){nav::before{display:none}}
section{animation:focus .25s ease-out}
section.expand{animation-name:expand}section.emphasize{animation-name:emphasize}section.gather{animation-name:gather}
@keyframes focus{from{opacity:0}}
@keyframes expand{from{opacity:0;transform:scale(.96)}}
@keyframes emphasize{from{opacity:0;transform:translateY(1rem)}}
@keyframes gather{from{opacity:0;transform:scale(1.03)}}
.chapter{color:var(--accent);font-size:.72rem;font-weight:700;letter-spacing:.08em}
h2{margin:.1rem 0 .9rem;font-size:calc(1.75rem*var(--scale));line-height:1.3}
h2::after{content:"";display:block;width:2.2rem;height:.2rem;margin:.5rem var(--ruleEnd) 0 var(--ruleStart);border-radius:.1rem;background:var(--apricot)}
.columns{display:flex;gap:.75rem;align-items:flex-start}
.column{display:grid;gap:.6rem;min-width:0}
.canvas{position:relative;height:max(300px,62vh);border:1px solid var(--border);border-radius:1rem;background:var(--surfaceAlt)}
.canvas .card{position:absolute}
.card{display:flex;gap:.75rem;padding:.6rem .9rem;border:1px solid var(--border);border-radius:.8rem;background:var(--surface);transition:opacity .2s,background .2s}
.card>div{flex:1;min-width:0;overflow-x:auto}
.card>div>*+*{margin-top:.35em}
.card.waiting{visibility:hidden;opacity:0}.card.dimmed{opacity:.36}.card.emphasized{background:var(--accentSoft);font-weight:600}
.card.focused{border-color:var(--accent);box-shadow:0 0 0 1px var(--accent)}
.card.listed::before{content:"";flex:none;width:.44rem;height:.44rem;margin-top:.56rem;border-radius:50%;background:var(--accent)}
.card.quote{border-left:4px solid var(--rule);font-style:italic}
.card.relations{background:var(--surfaceAlt);font-size:.9rem}
.number,.relations h3,a[href]{color:var(--accent)}
img{display:block;width:100%;height:min(16rem,42vh);object-fit:contain}
h3{font-size:1.05em}ul,ol{padding-left:1.4em}li.done{list-style:"✓ "}li.open{list-style:"□ "}
code,pre{border-radius:.3em;background:rgba(128,148,138,.18);padding:.1em .3em}pre{white-space:pre-wrap}
blockquote{padding-left:.7em;border-left:3px solid var(--border)}
table{width:100%;border-collapse:collapse;font-size:.85em}th,td{min-width:min(4.8em,16vw);overflow-wrap:break-word;padding:.15em .35em;border:1px solid var(--border)}
svg{max-width:100%}svg.display{display:block;margin:.3em auto}svg text{font-weight:400}
aside{display:none;margin-top:1rem;padding:.6rem .9rem;border-radius:.8rem;background:var(--surfaceAlt);font-size:.75rem;line-height:1.6}
body.notes aside{display:block}
nav{position:relative;display:flex;flex-wrap:wrap;gap:8px;align-items:center;justify-content:center;padding:10px 16px;border-top:1px solid var(--border);font-size:14px;color:var(--muted)}
button,select{min-height:44px;max-width:46vw;padding:0 16px;border:1px solid var(--border);border-radius:22px;background:var(--surface);color:var(--ink);font:inherit;cursor:pointer}
button:disabled{opacity:.4;cursor:default}
@media(max-width:479px){.columns{flex-direction:column;align-items:stretch}.column{flex:none!important}}
@media(prefers-reduced-motion:reduce){*{animation:none!important;transition:none!important}}
`;

/**
 * All moves go through show, the one place that sets index, step and mainPosition. Going back to
 * an earlier scene lands on its last step. Leaving a side scene at either end returns to the
 * remembered place: from step 2 of the third main scene, that is [2, 2]. Dataset values are
 * strings, so steps are compared as strings, and a card without a focus step never matches. Cards
 * scroll into view only after step 0, so opening a scene starts at its top. This text is itself a
 * template literal: a backtick, a backslash or a dollar sign with a brace would be interpreted
 * here first.
 */
export const PLAYER_SCRIPT = `
const byId = (id) => document.getElementById(id);
const scenes = [...document.querySelectorAll("section")];
const mainCount = scenes.filter((scene) => !scene.dataset.side).length;
const sources = JSON.parse(byId("pictures").textContent);
for (const image of document.images) image.src = sources[image.dataset.picture];

let index = 0;
let step = 0;
let mainPosition = [0, 0];
const lastStep = (at) => Number(scenes[at].dataset.lastStep);

function show(nextIndex, nextStep) {
  if (nextIndex !== index) byId("stage").scrollTop = 0;
  index = nextIndex;
  step = nextStep;
  const scene = scenes[index];
  const onMainLine = index < mainCount;
  if (onMainLine) mainPosition = [index, step];
  for (const other of scenes) other.hidden = other !== scene;
  document.body.style.cssText = scene.dataset.theme;

  const cards = [...scene.querySelectorAll("[data-appear]")];
  const isShown = (card) => Number(card.dataset.appear) <= step;
  const isFocused = (card) => card.dataset.focus === String(step);
  const dimming = cards.some((card) => isShown(card) && isFocused(card));
  for (const card of cards) {
    card.classList.toggle("waiting", !isShown(card));
    card.classList.toggle("emphasized", card.dataset.emphasize === String(step));
    card.classList.toggle("focused", isFocused(card));
    card.classList.toggle("dimmed", isShown(card) && dimming && !isFocused(card));
    if (step > 0 && card.dataset.appear === String(step)) card.scrollIntoView({ block: "nearest" });
  }

  const place = onMainLine ? index + 1 + " / " + mainCount : "补充幕";
  const steps = lastStep(index) > 0 ? " · 第 " + (step + 1) + "/" + (lastStep(index) + 1) + " 步" : "";
  byId("counter").textContent = place + steps;
  byId("scenes").value = index;
  byId("previous").disabled = index === 0 && step === 0;
  byId("next").disabled = index === mainCount - 1 && step === lastStep(index);
}

function forward() {
  if (step < lastStep(index)) show(index, step + 1);
  else if (index >= mainCount) show(...mainPosition);
  else if (index < mainCount - 1) show(index + 1, 0);
}

function back() {
  if (step > 0) show(index, step - 1);
  else if (index >= mainCount) show(...mainPosition);
  else if (index > 0) show(index - 1, lastStep(index - 1));
}

const KEYS = { ArrowRight: forward, PageDown: forward, " ": forward, ArrowLeft: back, PageUp: back };
addEventListener("keydown", (event) => {
  if (!KEYS[event.key] || event.altKey || event.ctrlKey || event.metaKey) return;
  event.preventDefault();
  KEYS[event.key]();
});
byId("stage").onclick = (event) => {
  if (!event.target.closest("a")) (event.clientX < innerWidth / 4 ? back : forward)();
};
byId("previous").onclick = back;
byId("next").onclick = forward;
byId("scenes").onchange = (event) => show(Number(event.target.value), 0);
byId("fullscreen").hidden = !document.fullscreenEnabled;
byId("fullscreen").onclick = () =>
  document.fullscreenElement ? document.exitFullscreen() : document.documentElement.requestFullscreen();
byId("notes").hidden = !document.querySelector("aside");
byId("notes").onclick = () => document.body.classList.toggle("notes");
show(0, 0);
`;
