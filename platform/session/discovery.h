#pragma once

#include "platform/session.h"

#include <optional>
#include <span>
#include <vector>

// How hosts are found: whoever looks sends a question to the ports on which hosts live, and each host of the
// right application answers with what it plays. All numbers are little-endian.

constexpr WORD FirstPort = 23700;
constexpr WORD Ports = 32; // as many hosts fit on one machine

constexpr DWORD ServiceProviders = 2;
constexpr DWORD ThisComputerOnly = 0; // the provider's index

std::vector<BYTE> WriteQuestion(const GUID& application);
std::optional<GUID> ReadQuestion(std::span<const BYTE> datagram);

std::vector<BYTE> WriteAnswer(const DPN_APPLICATION_DESC& application);
std::optional<DPN_APPLICATION_DESC> ReadAnswer(std::span<const BYTE> datagram);

// The first message of a client, and the host's reply to it.
std::vector<BYTE> WriteHello(const GUID& application);
bool IsHello(std::span<const BYTE> message, const GUID& application);
std::vector<BYTE> WriteWelcome();
bool IsWelcome(std::span<const BYTE> message);
